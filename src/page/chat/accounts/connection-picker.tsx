import { Collapsible } from 'radix-ui';
import { useRef, useState } from 'react';
import type { Bridge } from '../../shared/bridge.js';
import { classes } from '../../shared/kit/classes.js';
import { DisclosureMark } from '../../shared/kit/disclosure.js';
import { Names } from '../../shared/kit/names.js';
import { Notice } from '../../shared/kit/notice.js';
import { t } from '../../shared/language/translate.js';
import { useScreenNavigation } from '../../shared/screen-navigation.js';
import { useStore } from '../../shared/store.js';
import { useWithheldAccounts } from '../../shared/withheld-accounts.js';
import { useChats } from '../use-chats.js';
import { AccountRows } from './account-rows.js';
import { accountsOfTask, type TaskAccount, type TaskAccounts } from './task-accounts.js';
import { useTaskAccounts } from './use-task-accounts.js';

const OPEN_MS = 3_000;

interface Props {
  agentId: string;
  /** How often to look whether the accounts can still be used, as long as nobody sees them one by one. */
  closedMs?: number;
}

/** Which connected accounts the conversation uses. Where a service has several, the user says which. */
export function ConnectionPicker(props: Props) {
  const api = useScreenNavigation()?.api;
  return api && <Picker key={props.agentId} api={api} {...props} />;
}

function Picker({ api, agentId, closedMs = OPEN_MS }: Props & { api: Bridge }) {
  const store = useChats();
  const chosen = useStore(store.chat(agentId), ({ connectionIds }) => connectionIds) ?? none;
  const [wasHeld, setWasHeld] = useState(false);
  const [isOpen, setOpen] = useState(false);
  const { rows, error } = useTaskAccounts(api, store, agentId, wasHeld || isOpen ? OPEN_MS : closedMs);
  const trigger = useRef<HTMLButtonElement>(null);
  const isWithheld = useWithheldAccounts(agentId);
  const task = accountsOfTask(rows ?? none, chosen);
  const isHeld = rows !== undefined && needsUser(task);
  if (isHeld !== wasHeld) {
    setWasHeld(isHeld);
    setOpen(false);
  }
  if (!error && (!rows || task.accounts.length + chosen.length === 0)) return null;

  const choose = (ids: readonly string[]) => {
    // The picker closes by itself, and the focus would be lost with the control in use.
    if (isHeld && !needsUser(accountsOfTask(rows ?? none, ids))) trigger.current?.focus();
    store.setConnectionIds(agentId, ids);
  };
  const reset = () => {
    trigger.current?.focus();
    store.setConnectionIds(agentId, none);
  };
  return (
    <Collapsible.Root asChild open={isHeld || isOpen} onOpenChange={setOpen}>
      <section
        aria-label={t('Task accounts')}
        className="grid rounded-lg border border-transparent data-[state=open]:border-line"
      >
        <Collapsible.Trigger
          ref={trigger}
          className="group flex min-h-7 min-w-0 items-center gap-1 justify-self-start rounded-lg pr-3 pl-2 text-left text-ink-2 -outline-offset-2 hover:text-ink"
        >
          <DisclosureMark className="size-4" />
          <span className="truncate">
            <Summary rows={rows ?? none} task={task} />
          </span>
        </Collapsible.Trigger>
        <Collapsible.Content className="grid gap-2 pb-2">
          <div
            className={classes(
              'grid gap-2 overflow-y-auto px-3',
              task.isMissing ? 'max-h-[min(280px,40dvh-112px)]' : 'max-h-[min(280px,30dvh)]', // the same height in all
            )}
          >
            <AccountRows agentId={agentId} task={task} chosen={chosen} onChoose={choose} onReset={reset} />
          </div>
          {task.isMissing && (
            <div className="px-3">
              <Notice tone="warn">
                {t(
                  'A selected account is unavailable. Complete sign-in/app access or change your selection; another account will not be used automatically.',
                )}
              </Notice>
            </div>
          )}
        </Collapsible.Content>
        {isWithheld && task.accounts.length > 0 && (
          <p className="pb-1 ps-7 text-xs text-pretty text-warn-ink">
            {t(
              'The model of this conversation hears nothing of them: data of accounts goes only to a model behind HTTPS. Choose another model for tasks that need an account.',
            )}
          </p>
        )}
        {error && <Notice tone="bad">{error}</Notice>}
      </section>
    </Collapsible.Root>
  );
}

const none: readonly never[] = [];

const needsUser = ({ isUndecided, isMissing }: TaskAccounts): boolean => isUndecided || isMissing;

function Summary({ rows, task: { selected, isUndecided } }: { rows: readonly TaskAccount[]; task: TaskAccounts }) {
  const nothing = isUndecided ? t('Multiple accounts available') : t('None available');
  const labels = selected.map((id) => rows.find((row) => row.id === id)?.label ?? 'Unavailable account');
  return (
    <>
      {isUndecided ? t('Choose accounts') : t('Available connections')} ·{' '}
      {labels.length > 0 ? <Names names={labels} /> : nothing}
    </>
  );
}
