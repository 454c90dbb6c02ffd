import { serve } from '../../contracts/serve.js';
import { piPlugins } from '../../contracts/skills/plugins.js';
import { storageFault } from '../../kernel/storage-fault.js';
import { explaining } from '../refusals.js';
import type { Skills } from '../service.js';

const told = /^(?:Plugin installation|This retry|Another installation|The installation|Wait for|Only an installed)/;

/** What the user can do something about; the log has the rest. */
function detailOf(error: unknown): string {
  if (error instanceof Error && told.test(error.message)) return error.message;
  console.error('The plug-ins could not answer:', error);
  const fault = storageFault(error);
  return `Pi plugin state is unavailable. Check application storage and retry.${fault ? ` ${fault}` : ''}`;
}

export const pluginHandlers = ({ skills: { plugins } }: { readonly skills: Pick<Skills, 'plugins'> }) =>
  explaining(
    detailOf,
    serve(piPlugins, {
      'pi.plugins.list': ({ offset }) => plugins.list(offset),
      'pi.plugins.inspect': ({ id }) => plugins.inspect(id),
      'pi.plugins.install': ({ source }, _refuse, { key = '' }) => plugins.install({ source, key }),
      'pi.plugins.configure': ({ id, enabled }) => plugins.change(id, 'configure', enabled),
      'pi.plugins.cancel': ({ id }) => plugins.change(id, 'cancel'),
      'pi.plugins.remove': ({ id }) => plugins.change(id, 'remove'),
    }),
  );
