import { type Bridge, HostRefusal } from './bridge.js';
import { t } from './language/translate.js';
import type { Data, Input, OperationId } from './operations.js';
import { useReading } from './use-reading.js';

/**
 * Reads one operation and keeps it fresh while somebody can see it, or reads it once without `everyMs`:
 *
 *     const { data, error, refresh } = useOperation(api, 'desktop.status', {}, 2_000);
 */
export const useOperation = <Id extends OperationId>(api: Bridge, operation: Id, input: Input<Id>, everyMs?: number) =>
  useReading(JSON.stringify([operation, input]), () => readOperation(api, operation, input), everyMs);

async function readOperation<Id extends OperationId>(api: Bridge, operation: Id, input: Input<Id>): Promise<Data<Id>> {
  const answer = await api.invoke(operation, input).catch(() => undefined);
  if (!answer) throw new Error(t('Cannot connect to the desktop application. Please reopen the application.'));
  if (!answer.ok) throw new HostRefusal(answer.error);
  return answer.data;
}
