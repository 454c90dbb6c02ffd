import { t } from '../../shared/language/translate.js';
import { nodeHeight, nodeWidth, type PlacedNode } from './diagram-layout.js';
import { INDIGO, kinds, statusColors } from './node-kinds.js';

interface Props {
  node: PlacedNode;
  isSelected: boolean;
  isDimmed: boolean;
  onChoose: () => void;
}

export function NodeButton({ node, isSelected, isDimmed, onChoose }: Props) {
  const { x, y, label, kind, status } = node;
  const { icon: Icon, name = kind, tint = INDIGO } = kinds[kind];
  return (
    <button
      type="button"
      data-item
      tabIndex={-1}
      aria-label={t('Select node {v0}', { v0: label })}
      aria-pressed={isSelected}
      data-dashed={kind === 'decision' || undefined}
      onClick={onChoose}
      className="absolute flex items-center gap-2.5 border border-line-mid bg-raised px-3 text-left shadow-raised hover:border-line-strong data-dashed:border-dashed data-dashed:border-line-strong aria-pressed:border-accent-ink aria-pressed:bg-accent-soft"
      style={{
        left: x,
        top: y,
        width: nodeWidth,
        height: nodeHeight,
        borderRadius: kind === 'start' || kind === 'end' ? 28 : 13,
        opacity: isDimmed ? 0.4 : 1,
      }}
    >
      <span
        className="grid size-9 shrink-0 place-items-center rounded-lg"
        style={{ color: tint, backgroundColor: `${tint}22` }}
      >
        <Icon aria-hidden size={20} strokeWidth={1.65} />
      </span>
      <span className="min-w-0">
        <span className="line-clamp-2 font-semibold wrap-anywhere">{label}</span>
        <span className="block truncate text-xs text-ink-3 capitalize">
          {name}
          {status && ` · ${status}`}
        </span>
      </span>
      {status && (
        <span
          aria-hidden
          className="absolute top-2.5 right-2.5 size-1.5 rounded-full forced-color-adjust-none"
          style={{ backgroundColor: statusColors[status] }}
        />
      )}
    </button>
  );
}
