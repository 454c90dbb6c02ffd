type Ask = (id: number, text: string, tool?: string) => void;
type End = (text: string, isError: boolean, store?: string) => void;
type Script = (tools: object, search: (words: string) => Promise<unknown>, store: unknown) => Promise<unknown>;

/**
 * All that a script finds around it. This function is taken as text into the engine in which the script runs, so it must
 * not use anything of this module.
 */
export function createWorld(ask: Ask, end: End, savedStore: string) {
  const waiting = new Map<number, { resolve(text: string): void; reject(error: Error): void }>();
  let asked = 0;
  let answeredAll = () => {};
  const request = (text: string, tool?: string) =>
    new Promise<string>((resolve, reject) => {
      ask(++asked, text, tool);
      waiting.set(asked, { resolve, reject });
    });

  const get = (_: object, name: string) =>
    name === 'then' ? undefined : async (args: unknown = {}) => request(JSON.stringify(args), name);
  const tools = new Proxy({}, { get });
  const search = async (words: string) => JSON.parse(await request(String(words)));
  const store: unknown = JSON.parse(savedStore);

  const explain = (error: unknown): string => {
    const [place] = /script:\d+/.exec((error as Error | undefined)?.stack ?? '') ?? [];
    return place ? `${error} (line ${place.slice('script:'.length)})` : String(error);
  };
  const finish = (text: string, isError: boolean) => {
    try {
      end(text, isError, JSON.stringify(store));
    } catch (error) {
      end(`${text}\n[The store was not changed. ${error}]`, isError);
    }
  };

  return {
    answer(id: number, text: string, isError: boolean): void {
      const question = waiting.get(id);
      waiting.delete(id);
      if (isError) question?.reject(new Error(text));
      else question?.resolve(text);
      if (waiting.size === 0) answeredAll();
    },
    async run(script: Script): Promise<void> {
      try {
        const value = await script(tools, search, store);
        const text = typeof value === 'string' ? value : JSON.stringify(value);
        // Calls that the script did not wait for.
        if (waiting.size > 0) await new Promise<void>((resolve) => (answeredAll = resolve));
        finish(text ?? '', false);
      } catch (error) {
        finish(explain(error), true);
      }
    },
  };
}
