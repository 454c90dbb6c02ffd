import { use } from 'react';
import { Button } from '../../shared/kit/button.js';
import { t } from '../../shared/language/translate.js';
import { Depth, Title } from '../panel.js';
import { useReport } from '../report-host.js';
import type { Edge, Graph, Node } from './diagram-layout.js';

interface Props {
  graph: Graph;
  node: Node;
  links: readonly Edge[];
  isNetwork: boolean;
  onClear: () => void;
}

export function NodeDetails({ graph, node, links, isNetwork, onClear }: Props) {
  const { askAboutNode } = useReport();
  const labelOf = (id: string) => graph.nodes.find((other) => other.id === id)?.label;
  return (
    <fieldset aria-label={t('Selected node details')} className="grid min-w-0 gap-2 rounded-md border border-line p-3">
      <div className="flex flex-wrap items-start gap-2">
        <div className="min-w-48 flex-1 wrap-anywhere">
          <Depth value={use(Depth) + 1}>
            <Title>{node.label}</Title>
          </Depth>
          {node.description && <p className="max-w-160 text-ink-2">{node.description}</p>}
        </div>
        <Button look="line" onClick={() => askAboutNode(node.id, graph)}>
          {t('Ask about this node')}
        </Button>
        <Button onClick={onClear}>{t('Clear selection')}</Button>
      </div>
      {links.length > 0 && (
        <ul className="grid max-h-60 gap-0.5 overflow-y-auto text-xs print:max-h-none print:overflow-visible wrap-anywhere text-ink-2">
          {links.map(({ id, from, to, label, status }) => (
            <li key={id}>
              {[`${labelOf(from)} ${isNetwork ? '—' : '→'} ${labelOf(to)}`, label, status].filter(Boolean).join(' · ')}
            </li>
          ))}
        </ul>
      )}
    </fieldset>
  );
}
