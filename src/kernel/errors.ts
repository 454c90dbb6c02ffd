import { errorLine, shownAs } from '../contracts/error-line.js';

/**
 * A failure whose `code` its caller is meant to read. Extend it where one `instanceof` should catch a whole family.
 * What the user is to be told in the words of the error catalogue is a `Refusal` instead.
 */
export class CodedError<Code extends string = string> extends Error {
  constructor(
    readonly code: Code,
    readonly detail = '',
    readonly parameters: readonly string[] = [],
    options?: ErrorOptions,
  ) {
    super(detail || code, options);
    this.name = new.target.name;
  }

  [shownAs](): string {
    return errorLine(this);
  }
}

/** Whether the operating system failed with one of these codes, such as `EEXIST`. */
export const failedWith = (error: unknown, ...codes: string[]): error is NodeJS.ErrnoException =>
  error instanceof Error && 'code' in error && codes.includes(String(error.code));

/** The disk is full or may not be written to, which only the user can change. */
export const isDiskRefusal = (error: unknown): error is NodeJS.ErrnoException =>
  failedWith(error, 'ENOSPC', 'EDQUOT', 'EROFS', 'EACCES', 'EPERM');

export const isMissing = (error: unknown): boolean => failedWith(error, 'ENOENT');
