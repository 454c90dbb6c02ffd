import { Minus, Plus, Scan } from 'lucide-react';
import { useEffect, useMemo, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { FocusKeeper } from '../../shared/kit/focus-keeper.js';
import { IconButton } from '../../shared/kit/icon-button.js';
import { useUiLocale } from '../../shared/language/locale.js';
import { t } from '../../shared/language/translate.js';
import { arrowKeys } from '../arrow-keys.js';
import { Panel } from '../panel.js';
import { usePaperScale } from '../paper-scale.js';
import { diagramLayout, type Graph } from './diagram-layout.js';
import { EdgeLabels, Edges, placeEdges, touchesNode } from './edges.js';
import { NodeButton } from './node-button.js';
import { NodeDetails } from './node-details.js';
import { fitFactor, partsForPaper, useRoom } from './use-fit.js';

/** In tenths, which add up exactly. */
const zooms = { least: 6, usual: 10, step: 2, stepsIn: 5 } as const;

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
  const paperScale = usePaperScale(viewport);
  const room = useRoom(viewport, layout);
  const fit = fitFactor(layout, room);
  const { scale, parts } =
    paperScale === undefined
      ? { scale: (fit * zoom) / 10, parts: [{ left: 0, top: 0, width: layout.width, height: layout.height }] }
      : partsForPaper(layout, room * paperScale);
  // The steps lead to twice the fit, or to its own size for a drawing that is too small to be read even then.
  const stepIn = Math.max(zooms.step, Math.ceil((10 / fit - zooms.usual) / zooms.stepsIn));
  const most = zooms.usual + zooms.stepsIn * stepIn;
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

  /** What is in the middle stays there. */
  const zoomTo = (next: number) => {
    const { current: view } = viewport;
    if (!view) return;
    const across = (view.scrollLeft + view.clientWidth / 2) / view.scrollWidth;
    const down = (view.scrollTop + view.clientHeight / 2) / view.scrollHeight;
    flushSync(() => setZoom(next));
    view.scrollTo(across * view.scrollWidth - view.clientWidth / 2, down * view.scrollHeight - view.clientHeight / 2);
  };
  const showAll = () => {
    setZoom(zooms.usual);
    viewport.current?.scrollTo(0, 0);
  };
  const tools = (
    <div className="flex items-center gap-0.5 print:hidden">
      <IconButton
        icon={Minus}
        label={t('Zoom out {v0}', { v0: title })}
        busy={zoom === zooms.least}
        onClick={() => zoomTo(zoom > zooms.usual ? Math.max(zooms.usual, zoom - stepIn) : zoom - zooms.step)}
      />
      <span className="w-11 text-center text-xs text-ink-2 tabular-nums">{Math.round(scale * 100)}%</span>
      <IconButton
        icon={Plus}
        label={t('Zoom in {v0}', { v0: title })}
        busy={zoom >= most}
        onClick={() => zoomTo(zoom < zooms.usual ? zoom + zooms.step : Math.min(most, zoom + stepIn))}
      />
      <IconButton icon={Scan} label={t('Fit {v0}', { v0: title })} onClick={showAll} />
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
        className="max-h-155 overflow-auto rounded-md border border-line bg-canvas -outline-offset-2 print:max-h-none print:overflow-visible"
      >
        {parts.map(({ left, top, width, height }) => (
          <div
            key={`${left}:${top}`}
            data-sheet
            className="mx-auto print:contain-strict"
            style={{ width: width * scale, height: height * scale }}
          >
            <div
              ref={arrowKeys}
              className="relative origin-top-left"
              style={{
                width: layout.width,
                height: layout.height,
                scale,
                translate: `${-left * scale}px ${-top * scale}px`,
              }}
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
        ))}
      </section>
      <FocusKeeper className="outline-0">
        {selected ? (
          <NodeDetails graph={graph} node={selected} links={links} isNetwork={isNetwork} onClear={clear} />
        ) : (
          <p className="text-xs text-ink-3 print:hidden">
            {nodes.length} {t('nodes ·')} {edges.length} {t('connections · Select a node to explore')}
          </p>
        )}
      </FocusKeeper>
    </Panel>
  );
}
