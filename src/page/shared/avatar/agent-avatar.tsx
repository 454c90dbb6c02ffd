import './agent-avatar.css';
import {
  Bot,
  CalendarCheck,
  Compass,
  Database,
  LoaderCircle,
  type LucideIcon,
  MessageCircle,
  Network,
  Plus,
} from 'lucide-react';
import type { AgentDirectoryRow } from '../agent-directory.js';
import { agentTone, initialOf } from './agent-look.js';
import { catalogIcon } from './catalog-icon.js';

type Target = Pick<AgentDirectoryRow, 'id' | 'name' | 'kind'> & Partial<Pick<AgentDirectoryRow, 'ownership' | 'icon'>>;

const schedule = { glyph: CalendarCheck, role: 'schedule' };
const systemArt = new Map<string, { glyph: LucideIcon; role: string }>([
  ['dar-idovad', { glyph: MessageCircle, role: 'assistant' }],
  ['create-agent', { glyph: Bot, role: 'creator' }],
  ['network-query', { glyph: Network, role: 'network' }],
  ['daily-manager', schedule],
  ['daily-worker', schedule],
  ['knowledge-curator', { glyph: Database, role: 'curator' }],
  ['knowledge-navigator', { glyph: Compass, role: 'navigator' }],
]);

/** Only the names and purposes of these agents are translated: the others are the user's own words. */
export const isSystemAgent = ({ kind, ownership }: Pick<Target, 'kind' | 'ownership'>): boolean =>
  kind !== 'agent' || ownership === 'system';

interface Props {
  target: Target;
  size?: 'xs' | 'sm' | 'md' | 'lg';
  running?: boolean;
}

/** Says nothing by itself: the agent's name stands beside it. */
export function AgentAvatar({ target, size = 'sm', running = false }: Props) {
  const isSystem = isSystemAgent(target);
  const art = isSystem ? systemArt.get(target.id) : undefined;
  return (
    <div
      aria-hidden
      className="agent-avatar"
      data-agent={target.id}
      data-size={size}
      data-running={running}
      data-variant={isSystem ? 'system' : 'user'}
      data-role={art?.role}
      data-tone={isSystem ? undefined : agentTone(target.id)}
    >
      {running ? <LoaderCircle className="size-[64%] animate-turn" strokeWidth={2.15} /> : <Art {...{ target, art }} />}
    </div>
  );
}

function Art({ target, art }: { target: Target; art: { glyph: LucideIcon; role: string } | undefined }) {
  const initial = initialOf(target.name);
  if (!isSystemAgent(target)) return catalogIcon(target.icon, 'size-[58%]') ?? initial;
  if (!art) {
    return (
      <svg viewBox="0 0 40 40" aria-hidden className="size-full">
        <text x="20" y="26" fontSize="18" textAnchor="middle" fill="currentColor">
          {initial}
        </text>
      </svg>
    );
  }
  return (
    <>
      <art.glyph className="size-[64%]" strokeWidth={2.15} />
      {art.role === 'creator' && (
        <div className="agent-avatar-badge">
          <Plus className="size-[80%]" strokeWidth={3} />
        </div>
      )}
    </>
  );
}
