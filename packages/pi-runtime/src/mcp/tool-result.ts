import type { CallToolResult } from '@modelcontextprotocol/sdk/types.js';
import type { ImagePart, TextPart, ToolResult } from '../types.js';

/** What a server answers, as a model can read it. */
export function toolResult({ content, structuredContent, isError }: CallToolResult): ToolResult {
  const parts = content.map(partOf);
  if (parts.length === 0) parts.push({ type: 'text', text: JSON.stringify(structuredContent ?? null) });
  return { content: parts, structuredContent, isError };
}

function partOf(block: CallToolResult['content'][number]): TextPart | ImagePart {
  switch (block.type) {
    case 'text':
      return { type: 'text', text: block.text };
    case 'image':
      return { type: 'image', data: block.data, mimeType: block.mimeType };
    case 'resource':
      if ('text' in block.resource) return { type: 'text', text: block.resource.text };
      return { type: 'text', text: `[${block.resource.uri} is no text.]` };
    case 'resource_link':
      return { type: 'text', text: `${block.name}: ${block.uri}` };
    case 'audio':
      return { type: 'text', text: '[A sound.]' };
  }
}
