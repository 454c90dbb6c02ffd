import type { ZodError } from 'zod';

/** The dotted path of every field at fault; `whole` stands for the value itself. */
export const failingFields = ({ issues }: ZodError, whole: string): string[] => [
  ...new Set(issues.map(({ path }) => path.join('.') || whole)),
];
