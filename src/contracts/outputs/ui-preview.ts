/** A result that an agent shows without saving it. */
export type UiPreview =
  | { id: string; kind: 'report'; report: Record<string, unknown> }
  | { id: string; kind: 'text'; title: string; content: string };
