/**
 * The text without half characters, as careless cuts leave them: providers refuse a conversation that holds one.
 * Says so when it leaves out what is beyond the limit.
 */
export function cutText(text: string, limit: number): string {
  const whole = Buffer.from(text.slice(0, limit)).toString();
  return text.length > limit ? `${whole}\n[${text.length - limit} more characters were left out.]` : whole;
}
