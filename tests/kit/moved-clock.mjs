// Preloaded into a program, it lets the program's clock go wrong by as many milliseconds as the file CLOCK_OFFSET_FILE says.
import { readFileSync } from 'node:fs';

const { Date: RealDate } = globalThis;
const now = () => RealDate.now() + Number(readFileSync(process.env.CLOCK_OFFSET_FILE, 'utf8'));

globalThis.Date = class MovedDate extends RealDate {
  constructor(...parts) {
    super(...(parts.length === 0 ? [now()] : parts));
  }
  static now = now;
};
