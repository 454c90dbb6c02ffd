import { type Document, isMap, isScalar, parseDocument, visit } from 'yaml';
import { hasRepeats } from '../../../contracts/identifiers.js';
import { isRecord } from '../../../contracts/json.js';
import { type Mapping, mappingField, textField } from './fields.js';

const MAX_ALIASES = 50;

/**
 * The description of an interface as plain data; undefined for every other text. One that cannot be read safely is
 * refused: keys that stand twice in JSON, or aliases that unfold without end.
 */
export function detectOpenApiObject(text: string): Mapping | undefined {
  const json = text.trim();
  if (json.startsWith('{')) {
    const value = readable(() => JSON.parse(json));
    if (!isDescription(value)) return undefined;
    if (hasRepeatedKey(json)) throw new Error('Invalid OpenAPI JSON/YAML syntax.');
    return value;
  }
  const document = /^(?:openapi|swagger)\s*:/m.test(text) ? readable(() => yamlDocument(text)) : undefined;
  if (!isMap(document?.contents)) return undefined;
  const { contents } = document;
  const hasVersion = ['openapi', 'swagger'].some((key) => typeof contents.get(key) === 'string');
  if (!hasVersion || !isMap(contents.get('paths', true))) return undefined;
  return document.toJS({ maxAliasCount: MAX_ALIASES });
}

const isDescription = (value: unknown): value is Mapping =>
  isRecord(value) &&
  (textField(value, 'openapi') ?? textField(value, 'swagger')) !== undefined &&
  mappingField(value, 'paths') !== undefined;

function readable<Value>(read: () => Value): Value | undefined {
  try {
    return read();
  } catch {
    return undefined; // what cannot be read is compiled as the text that it is
  }
}

function yamlDocument(text: string): Document {
  // The parser compares every key with every other one, which takes hours where a stranger wants it to.
  const document = parseDocument(text, { uniqueKeys: false, prettyErrors: false });
  const [error] = document.errors;
  if (error) throw error;
  visit(document, {
    Map(_key, { items }) {
      const keys = items.map(({ key }) => (isScalar(key) ? key.value : key));
      if (hasRepeats(keys)) throw new Error('A key stands twice.');
    },
  });
  return document;
}

/** Whether a key stands twice in one object: `JSON.parse` takes the last of them in silence. */
function hasRepeatedKey(json: string): boolean {
  const around: (Set<string> | undefined)[] = []; // the keys of each open object, nothing for a list
  for (const [token, colon] of json.matchAll(/"[^"\\]*(?:\\.[^"\\]*)*"(\s*:)?|[{}[\]]/g)) {
    if (token === '{' || token === '[') around.push(token === '{' ? new Set() : undefined);
    else if (token === '}' || token === ']') around.pop();
    else if (colon !== undefined) {
      const key: string = JSON.parse(token.slice(0, -colon.length));
      if (around.at(-1)?.has(key)) return true;
      around.at(-1)?.add(key);
    }
  }
  return false;
}
