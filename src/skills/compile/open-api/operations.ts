import { listField, type Mapping, mappingField, textField } from './fields.js';

/** One operation of an interface, as its description has it. */
export interface ApiOperation {
  /** In capitals. */
  readonly method: string;
  readonly path: string;
  readonly id: string;
  readonly summary: string;
  /** What the operation is filed under. */
  readonly tag: string;
  readonly operation: Mapping;
  readonly pathItem: Mapping;
}

const methods = ['get', 'post', 'put', 'patch', 'delete', 'head', 'options'];

export function* operationsOf(specification: Mapping): Iterable<ApiOperation> {
  const paths = mappingField(specification, 'paths') ?? {};
  for (const path of Object.keys(paths)) {
    const pathItem = mappingField(paths, path) ?? {};
    for (const key of methods) {
      const operation = mappingField(pathItem, key);
      if (!operation) continue;
      const method = key.toUpperCase();
      const id = textField(operation, 'operationId')?.trim() || `${method} ${path}`;
      const [begin] = textField(operation, 'description')?.trim().split('\n') ?? [];
      const summary = textField(operation, 'summary')?.trim() || begin || `${method} ${path} (${id})`;
      yield { method, path, id, summary, tag: tagOf(operation, path), operation, pathItem };
    }
  }
}

function tagOf(operation: Mapping, path: string): string {
  const [tag] = listField(operation, 'tags') ?? [];
  if (typeof tag === 'string') return tag;
  return path.split('/').find((segment) => segment && !segment.startsWith('{')) ?? 'api';
}
