import { Refusal } from '../../contracts/operation.js';
import { explaining, serve } from '../../contracts/serve.js';
import { piPlugins } from '../../contracts/skills/plugins.js';
import { storageFault } from '../../kernel/storage-fault.js';
import type { Skills } from '../service.js';

const told = /^(?:Plugin installation|This retry|Another installation|The installation|Wait for|Only an installed)/;

/** What the user can do something about; the log has the rest. */
function explain(error: unknown): Refusal {
  if (error instanceof Error && told.test(error.message)) return new Refusal('INVALID_REQUEST', error.message);
  console.error('The plug-ins could not answer:', error);
  const fault = storageFault(error);
  const detail = 'Pi plugin state is unavailable. Check application storage and retry.';
  return new Refusal('INVALID_REQUEST', fault ? `${detail} ${fault}` : detail);
}

export const pluginHandlers = ({ skills: { plugins } }: { readonly skills: Pick<Skills, 'plugins'> }) =>
  explaining(
    explain,
    serve(piPlugins, {
      'pi.plugins.list': ({ offset }) => plugins.list(offset),
      'pi.plugins.inspect': ({ id }) => plugins.inspect(id),
      'pi.plugins.install': ({ source }, { key = '' }) => plugins.install({ source, key }),
      'pi.plugins.configure': ({ id, enabled }) => plugins.change(id, 'configure', enabled),
      'pi.plugins.cancel': ({ id }) => plugins.change(id, 'cancel'),
      'pi.plugins.remove': ({ id }) => plugins.change(id, 'remove'),
    }),
  );
