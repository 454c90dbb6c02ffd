import { piRuntime as family } from '../../contracts/models/runtime-update.js';
import { Refusal } from '../../contracts/operation.js';
import { serve } from '../../contracts/serve.js';
import type { PiRuntimeUpdates } from '../runtime-version/pi-runtime-updates.js';

export const runtimeUpdateHandlers = ({ runtimeUpdates: updates }: { readonly runtimeUpdates: PiRuntimeUpdates }) =>
  serve(family, {
    'pi.runtime.status': async () => updates.status(),
    'pi.runtime.check': () => updates.check().catch(refuse),
    'pi.runtime.install': ({ version }) => updates.install(version).catch(refuse),
    'pi.runtime.restore': ({ target }) => updates.restore(target).catch(refuse),
  });

function refuse(error: unknown): never {
  throw new Refusal('INVALID_REQUEST', (error instanceof Error && error.message) || 'Runtime operation failed.');
}
