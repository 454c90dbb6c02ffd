/**
 * A file that the build puts beside the programs. `from` is the `import.meta.url` of the module that asks, which may
 * itself lie in the folder of the parts that programs share or load later.
 */
export const programFile = (name: string, from: string): URL => new URL(name, from.replace(/\/parts\/[^/]+$/, '/'));
