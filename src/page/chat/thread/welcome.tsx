import { AgentAvatar } from '../../shared/avatar/agent-avatar.js';
import { phrase, t } from '../../shared/language/translate.js';
import { useConversation } from '../conversation.js';
import { Failure } from './failure.js';

const texts = {
  ask: {
    heading: phrase('What would you like to do?'),
    copy: phrase('Start with an idea. We’ll work out the next step together.'),
  },
  create: {
    heading: phrase('Give your next agent a purpose.'),
    copy: phrase('Describe the task, try it out, and shape it into something useful.'),
  },
  agent: {
    heading: phrase('Let’s get to work.'),
    copy: phrase('Ask a question or describe the next task.'),
  },
} as const;

/** Where there is no conversation yet. */
export function Welcome() {
  const { target, name } = useConversation();
  const { heading, copy } = texts[target.kind];
  return (
    <div className="grid flex-1 place-content-center justify-items-center p-6 text-center">
      <AgentAvatar target={target} size="lg" />
      <p className="mt-5 text-xs font-medium text-ink-3">
        {target.kind === 'create' ? t('CREATE AN AGENT') : name.toUpperCase()}
      </p>
      <h2 className="mt-1 text-xl font-semibold text-balance">{t(heading)}</h2>
      <p className="mt-2 text-md text-pretty text-ink-2">{t(copy)}</p>
      <div className="mt-4 max-w-140 text-left empty:hidden">
        <Failure />
      </div>
    </div>
  );
}
