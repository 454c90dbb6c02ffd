import type { StreamEvent, TextPart, ThinkingPart } from '../types.js';

/** Puts an answer together from what was heard of it, for when its end never comes. */
export class HeardAnswer {
  private readonly parts = new Map<number, TextPart | ThinkingPart>();

  add(event: StreamEvent): void {
    if (event.type === 'restart') this.parts.clear();
    else if (event.type === 'text_delta') {
      const part = this.parts.get(event.index);
      if (part?.type === 'text') part.text += event.delta;
      else this.parts.set(event.index, { type: 'text', text: event.delta });
    } else if (event.type === 'thinking_delta') {
      const part = this.parts.get(event.index);
      if (part?.type === 'thinking') part.thinking += event.delta;
      else this.parts.set(event.index, { type: 'thinking', thinking: event.delta });
    }
  }

  get content(): (TextPart | ThinkingPart)[] {
    return [...this.parts.values()];
  }
}
