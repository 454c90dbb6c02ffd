/*
 * Gathers scripted models by provider and writes them to a `models.json`, with defaults for
 * whatever a test leaves out.
 */
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';

export interface ScriptedModel {
  /** Default "openai". */
  provider?: string;
  /** Default "openai-completions". */
  api?: string;
  /** Default "scripted". */
  id?: string;
  reasoning?: boolean;
  contextWindow?: number;
  maxTokens?: number;
  cost?: { input: number; output: number; cacheRead: number; cacheWrite: number };
}

/** Writes the `models.json` of `folder`, so that the given models are reached at `url`. One model "scripted" by default. */
export async function writeModelsFile(folder: string, url: string, models: ScriptedModel[] = [{}]): Promise<string> {
  const providers: Record<string, { baseUrl: string; api: string; models: object[] }> = {};
  for (const { provider = 'openai', api = 'openai-completions', id = 'scripted', ...more } of models) {
    // Made at the provider's first model, whose `api` then holds for the whole entry; later models
    // are added to it.
    providers[provider] ??= { baseUrl: url, api, models: [] };
    // `more` comes last, so what the caller names replaces the defaults.
    providers[provider].models.push({
      id,
      name: 'Scripted',
      reasoning: false,
      input: ['text', 'image'],
      contextWindow: 200_000,
      maxTokens: 8192,
      cost: { input: 0, output: 0, cacheRead: 0, cacheWrite: 0 },
      ...more,
    });
  }
  // The modes keep other users out, but they take effect only when the folder or the file is newly
  // created.
  await mkdir(folder, { recursive: true, mode: 0o700 });
  const path = join(folder, 'models.json');
  await writeFile(path, JSON.stringify({ providers }, null, 2), { mode: 0o600 });
  return path;
}
