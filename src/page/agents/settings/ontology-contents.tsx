import type { DataCategorySchema } from '../../../contracts/ontology/ontology-records.js';
import { ask, type Bridge } from '../../shared/bridge.js';
import { t } from '../../shared/language/translate.js';
import { useReading } from '../../shared/use-reading.js';

interface Props {
  api: Bridge;
  /** Of the agent that is shown. With each new one the contents are read again. */
  revision: number;
}

/** How much the agents of the workspace know, and of what. Nothing as long as that cannot be read. */
export function OntologyContents({ api, revision }: Props) {
  const { data: categories } = useReading(String(revision), async () => {
    const { dataCategories } = await ask(api, 'ontology.schema', { action: 'inspect' });
    return dataCategories;
  });
  if (!categories) return null;
  const entities = categories.reduce((sum, { entityCount }) => sum + entityCount, 0);
  return (
    <div role="status" className="grid gap-1 text-pretty wrap-anywhere text-ink-2">
      <p>
        {t('Workspace Ontology status: {entities} entities across {domains} domains', {
          entities,
          domains: categories.length,
        })}
      </p>
      {categories.map((category) => (
        <p key={category.domain}>{summaryOf(category)}</p>
      ))}
    </div>
  );
}

const LISTED = 5;

function summaryOf({ domain, entityCount: count, populatedKinds, availableKinds }: DataCategorySchema): string {
  if (populatedKinds.length > 0) {
    const kinds = populatedKinds.map(({ kind, count }) => `${kind}: ${count}`).join(', ');
    return t('{domain}: {count} entities ({kinds})', { domain, count, kinds });
  }
  const more = availableKinds.length > LISTED ? '…' : '';
  const kinds = availableKinds.slice(0, LISTED).join(', ') + more;
  return t('{domain}: {count} entities (available kinds: {kinds})', { domain, count, kinds });
}
