import { z } from 'zod';
import { type ElementType, reportProps } from './elements/element.js';
import { reportOf } from './report.fixture.js';

interface JsonSchema {
  readonly anyOf?: readonly JsonSchema[];
  readonly enum?: readonly unknown[];
  readonly type?: string;
  readonly properties?: Readonly<Record<string, JsonSchema>>;
  readonly required?: readonly string[];
  readonly items?: JsonSchema;
  readonly minLength?: number;
  readonly maxLength?: number;
  readonly minItems?: number;
  readonly minimum?: number;
  readonly maximum?: number;
}

const characters = [...'ab 1.-"\\<&\n\t\u2028é中😀'];

/** For tests: different documents for different seeds, as an agent could write them that knows the published schema. */
export class RandomReport {
  #names = 0;
  constructor(private seed: number) {}

  document() {
    const tables = this.#some(1, 3, () => this.#name('table'));
    const types = Object.keys(reportProps).filter((type): type is ElementType => type in reportProps);
    const leaves = this.#some(0, 12, () => this.#one(types)).filter((type) => !/Stack|ReportCard|DataTable/.test(type));
    const sections = this.#some(1, 4, () => this.#name('section'));
    const elements: Record<string, { type: string; props: object; children?: string[] }> = {
      ...Object.fromEntries(tables.map((key) => [key, { type: 'DataTable', props: this.#table(key) }])),
      ...Object.fromEntries(
        leaves.map((type) => [this.#name(this.#text(1, 9)), { type, props: this.#props(type, this.#one(tables)) }]),
      ),
    };
    const children = new Map(sections.map((key): [string, string[]] => [key, []]));
    for (const key of Object.keys(elements)) children.get(this.#one(sections))?.push(key);
    for (const [key, held] of children) {
      const type = this.#one(['Stack', 'ReportCard'] as const);
      elements[key] = { type, props: this.#make(reportProps[type]), children: held };
    }
    return reportOf({ root: { type: 'Stack', props: {}, children: sections }, ...elements });
  }

  /** At random, though the elements that hold others together are made to fit. */
  #props(type: ElementType, table: string): object {
    const props = this.#make(reportProps[type]);
    const nodes = this.#some(1, 5, () => ({ id: this.#name('node'), label: this.#text(1, 9) }));
    const edge = () => ({ id: this.#name('edge'), from: this.#one(nodes).id, to: this.#one(nodes).id });
    const url = `https://example.com/${this.#name('cat')}.png`;
    switch (type) {
      case 'NetworkTopology':
      case 'FlowDiagram':
        return { ...props, nodes, edges: this.#some(0, 9, edge) };
      case 'Image':
        return { source: { kind: 'remote', url }, alt: ' A cat ', caption: this.#text(0, 9) };
      case 'Chart':
        return { table, title: this.#text(1, 9), kind: 'bar', category: 'name', aggregate: 'count' };
      case 'Filter':
        return { table, fields: ['name'] };
      case 'ActionBar':
        return { table };
      default:
        return props;
    }
  }

  #table(id: string): object {
    const columns = ['name', ...this.#some(0, 5, () => this.#name(this.#text(1, 5)))];
    const cell = () => this.#one([this.#text(0, 9), this.#number(-1e9, 1e9) / 7, true, null]);
    const row = () => ({ id: this.#name('row'), values: Object.fromEntries(columns.map((key) => [key, cell()])) });
    return {
      id,
      label: this.#text(1, 9),
      columns: columns.map((key) => ({ key, label: key })),
      rows: this.#some(0, 9, row),
    };
  }

  #make(schema: z.ZodType): object {
    return this.#value(z.toJSONSchema(schema, { io: 'input' }) as JsonSchema, '') as object;
  }

  #value(schema: JsonSchema, field: string): unknown {
    const { type, properties = {}, required = [], items = {}, minLength = 0, maxLength = 20 } = schema;
    if (schema.anyOf) return this.#value(this.#one(schema.anyOf), field);
    if (schema.enum) return this.#one(schema.enum);
    switch (type) {
      case 'object': {
        const fields = Object.entries(properties).filter(([name]) => required.includes(name) || this.#number(0, 1));
        return Object.fromEntries(fields.map(([name, value]) => [name, this.#value(value, name)]));
      }
      case 'array':
        return this.#some(schema.minItems ?? 0, (schema.minItems ?? 0) + 4, () => this.#value(items, field));
      case 'string':
        return field === 'id' ? this.#name('id') : this.#text(minLength, Math.min(maxLength, minLength + 20));
      case 'integer':
      case 'number':
        return this.#number(schema.minimum ?? -100, schema.maximum ?? 100);
      case 'boolean':
        return this.#number(0, 1) === 1;
      default:
        return null;
    }
  }

  #name = (about: string): string => `${about}${this.#names++}`;

  #text(min: number, max: number): string {
    const text = this.#some(max, max, () => this.#one(characters)).join('');
    return text.slice(0, this.#number(min, max)).replace(/[\uD800-\uDBFF]$/, 'x');
  }

  #some = <Item>(min: number, max: number, make: () => Item): Item[] =>
    Array.from({ length: this.#number(min, max) }, make);

  #one<Item>(items: readonly Item[]): Item {
    return items[this.#number(0, items.length - 1)] as Item;
  }

  #number(min: number, max: number): number {
    this.seed = (Math.imul(this.seed, 1_664_525) + 1_013_904_223) >>> 0;
    return min + Math.floor((this.seed / 2 ** 32) * (max - min + 1));
  }
}
