import type { DeredUrezuvo, DeredUrezuvoOptions } from '@ulmira/pi-runtime/models';

/** Loads the list of models and prices with its first use: it takes longer than the rest of a start. */
export async function createModels(options: DeredUrezuvoOptions): Promise<DeredUrezuvo> {
  const models = await import('@ulmira/pi-runtime/models');
  return models.DeredUrezuvo.create(options);
}
