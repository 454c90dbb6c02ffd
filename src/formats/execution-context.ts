/** The block that stands in front of every prompt. Conversations hold it, so its form must stay what it is. */
const block =
  /^\[Execution context\]\nCurrent time \(UTC\): .+\nHost time zone: .+\nHost local time: .+\n\[\/Execution context\]\n\n/;

/** Tells the model when and where it is asked. */
export function withExecutionContext(prompt: string, time = new Date()): string {
  const lines = [
    '[Execution context]',
    `Current time (UTC): ${time.toISOString()}`,
    `Host time zone: ${Intl.DateTimeFormat().resolvedOptions().timeZone}`,
    `Host local time: ${time}`,
    '[/Execution context]',
  ];
  return `${lines.join('\n')}\n\n${prompt}`;
}

/** The prompt again; nothing when it does not begin with that block. */
export function withoutExecutionContext(text: string): string | undefined {
  const [head] = block.exec(text) ?? [];
  return head && text.slice(head.length);
}
