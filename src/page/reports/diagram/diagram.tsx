import { Minus, Plus, Scan } from 'lucide-react';
import { useEffect, useMemo, useRef, useState } from 'react';
import { FocusKeeper } from '../../shared/kit/focus-keeper.js';
import { IconButton } from '../../shared/kit/icon-button.js';
import { useUiLocale } from '../../shared/language/locale.js';
import { t } from '../../shared/language/translate.js';
import { arrowKeys } from '../arrow-keys.js';
import { Panel } from '../panel.js';
import { diagramLayout, type Graph } from './diagram-layout.js';
import { EdgeLabels, Edges, placeEdges, touchesNode } from './edges.js';
import { NodeButton } from './node-button.js';
import { NodeDetails } from './node-details.js';
import { useScale } from './use-fit.js';

/** In tenths, which add up exactly. A drawing that is small at twice its fit can be had at its own size, in longer steps. */
const zooms = { least: 6, usual: 10, most: 20, step: 2, longStep: 10 } as const;

/** Devices with their links, or the steps of a process with their arrows. */
export function Diagram({ graph, isNetwork = false }: { graph: Graph; isNetwork?: boolean }) {
  useUiLocale();
  const { title, nodes, edges } = graph;
  const layout = useMemo(() => diagramLayout(graph), [graph]);
  const placed = useMemo(() => placeEdges(graph, layout), [graph, layout]);
  const [id, setId] = useState<string>();
  const [zoom, setZoom] = useState<number>(zooms.usual);
  const viewport = useRef<HTMLElement>(null);
  const panel = useRef<HTMLElement>(null);
  const scale = useScale(viewport, layout, zoom / 10);
  const selected = nodes.find((node) => node.id === id);
  const links = id === undefined ? [] : edges.filter((edge) => touchesNode(edge, id));
  const near = new Set([id, ...links.flatMap(({ from, to }) => [from, to])]);
  const clear = () => setId(undefined);

  useEffect(() => {
    if (id === undefined) return;
    const onKeyDown = (event: KeyboardEvent) => {
      if (event.key !== 'Escape' || !panel.current?.contains(event.target as Element)) return;
      event.preventDefault(); // what the report lies in would close
      event.stopPropagation();
      setId(undefined);
    };
    window.addEventListener('keydown', onKeyDown, { capture: true });
    return () => window.removeEventListener('keydown', onKeyDown, { capture: true });
  }, [id]);

  const fit = () => {
    setZoom(zooms.usual);
    viewport.current?.scrollTo(0, 0);
  };
  const tools = (
    <div className="flex items-center gap-0.5">
      <IconButton
        icon={Minus}
        label={t('Zoom out {v0}', { v0: title })}
        busy={zoom === zooms.least}
        onClick={() => setZoom(zoom - (zoom > zooms.most ? zooms.longStep : zooms.step))}
      />
      <span className="w-11 text-center text-xs text-ink-2 tabular-nums">{Math.round(scale * 100)}%</span>
      <IconButton
        icon={Plus}
        label={t('Zoom in {v0}', { v0: title })}
        busy={zoom >= zooms.most && scale >= 1}
        onClick={() => setZoom(zoom + (zoom < zooms.most ? zooms.step : zooms.longStep))}
      />
      <IconButton icon={Scan} label={t('Fit {v0}', { v0: title })} onClick={fit} />
    </div>
  );

  return (
    <Panel
      ref={panel}
      name={title}
      title={title}
      caption={isNetwork ? t('Network topology') : t('Flow diagram')}
      aside={tools}
      isWide
    >
      <section
        ref={viewport}
        aria-label={t('{v0} canvas', { v0: title })}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys scroll it
        tabIndex={0}
        className="max-h-155 overflow-auto print:overflow-hidden rounded-md border border-line bg-canvas -outline-offset-2"
      >
        <div className="mx-auto" style={{ width: layout.width * scale, height: layout.height * scale }}>
          <div
            ref={arrowKeys}
            className="relative origin-top-left print:contain-strict"
            style={{ width: layout.width, height: layout.height, scale }}
          >
            <Edges edges={placed} layout={layout} selected={id} isNetwork={isNetwork} />
            {layout.nodes.map((node) => (
              <NodeButton
                key={node.id}
                node={node}
                isSelected={node.id === id}
                isDimmed={id !== undefined && !near.has(node.id)}
                onChoose={() => setId(node.id === id ? undefined : node.id)}
              />
            ))}
            <EdgeLabels edges={placed} layout={layout} selected={id} />
          </div>
        </div>
      </section>
      <FocusKeeper className="outline-0">
        {selected ? (
          <NodeDetails graph={graph} node={selected} links={links} isNetwork={isNetwork} onClear={clear} />
        ) : (
          <p className="text-xs text-ink-3">
            {nodes.length} {t('nodes ·')} {edges.length} {t('connections · Select a node to explore')}
          </p>
        )}
      </FocusKeeper>
    </Panel>
  );
}
