import { useEffect, useRef, useState } from 'react';
import { ask, type Bridge } from '../../shared/bridge.js';
import { Button } from '../../shared/kit/button.js';
import { Checkbox } from '../../shared/kit/checkbox.js';
import { Disclosure } from '../../shared/kit/disclosure.js';
import { Notice } from '../../shared/kit/notice.js';
import { t } from '../../shared/language/translate.js';
import { useAct } from '../../shared/use-act.js';
import { useReading } from '../../shared/use-reading.js';
import { useWithheldAccounts } from '../../shared/withheld-accounts.js';
import { AgentChoice } from './agent-choice.js';
import { type Access, canAllow, firstTicked, readAccess } from './read-access.js';

interface Props {
  api: Bridge;
  id: string;
  /** Of the account as the place around it knows it. A newer one makes the panel read anew, and keeps its focus. */
  revision?: number | undefined;
  /** Allowing it is what the user does next on this page. */
  isNext?: boolean;
  /** After a successful Allow; waited for. */
  onAllowed?: (() => unknown) | undefined;
  /** After a successful Disallow; waited for. */
  onDisallowed?: (() => unknown) | undefined;
  /** Ticked first while nothing is allowed yet. */
  preferredCapabilities?: readonly string[] | undefined;
}

/** Lets all agents use an account, or no longer. Which of them do is said in their own settings. */
export function ApplicationConnectionAccess({
  api,
  id,
  revision = 0,
  isNext,
  onAllowed,
  onDisallowed,
  preferredCapabilities,
}: Props) {
  const { data, error: unread, refresh } = useReading(id, (signal) => readAccess(api, id, signal));
  const { busy, error, act } = useAct();
  const isWithheld = useWithheldAccounts();
  const [edited, setEdited] = useState<{ of: Access; ticked: readonly string[] }>();
  const seen = data?.status.revision ?? revision;
  useEffect(() => {
    if (seen < revision) void refresh();
  }, [seen, revision, refresh]);

  const section = useRef<HTMLElement>(null);
  const button = useRef<HTMLButtonElement>(null);
  const isAllowed = data?.status.grant != null;
  useEffect(() => {
    // An impatient second Enter would take it back.
    if (isAllowed && document.activeElement === button.current) goOn(section.current);
  }, [isAllowed]);

  const ticked = !data ? [] : edited?.of === data ? edited.ticked : firstTicked(data, preferredCapabilities);
  const grant = data?.status.grant;
  const isTurn = data && Boolean(isNext && !grant && canAllow(data));
  const wasTurn = useRef<boolean>(undefined);
  useEffect(() => {
    if (isTurn && wasTurn.current === false) button.current?.scrollIntoView({ block: 'nearest' }); // the test above led here
    wasTurn.current = isTurn;
  }, [isTurn]);
  const tick = (capability: string, isWanted: boolean) => {
    const others = ticked.filter((each) => each !== capability);
    if (data) setEdited({ of: data, ticked: isWanted ? [...others, capability] : others });
  };
  const change = ({ status }: Access) =>
    act(
      'changing',
      async () => {
        const seen = { id, expectedRevision: status.revision };
        try {
          if (status.grant) await ask(api, 'connections.access.revoke', seen);
          else await ask(api, 'connections.access.approve', { ...seen, capabilities: [...ticked], confirm: true });
        } finally {
          await refresh(); // after a refusal too: the next attempt needs the revision of now
        }
        await (status.grant ? onDisallowed : onAllowed)?.();
      },
      t('Could not update access.'),
    );

  return (
    <section
      ref={section}
      tabIndex={-1}
      aria-label={t('Application connection access')}
      className="grid justify-items-start gap-3 outline-0"
    >
      <h3 className="font-semibold">{headingOf(data)}</h3>
      {data && (
        <>
          <p className="text-pretty text-ink-2">
            {t(
              'Allow this app to access the selected services. Only Agents assigned this account and these capabilities can use them and send data to their configured model provider.',
            )}
          </p>
          <Disclosure title={t('About this permission')}>
            <p className="text-pretty text-ink-2">{t(data.status.notice)}</p>
          </Disclosure>
          {data.offered.length === 0 && <p className="text-ink-2">{t('Sign in to choose services.')}</p>}
        </>
      )}
      {data && data.offered.length > 0 && (
        <div>
          {data.offered.map(({ capabilityId, label }) => (
            <Checkbox
              key={capabilityId}
              checked={ticked.includes(capabilityId)}
              fixed={grant !== null}
              disabled={busy !== undefined}
              onChange={(isWanted) => tick(capabilityId, isWanted)}
            >
              {t(label || capabilityId)}
            </Checkbox>
          ))}
        </div>
      )}
      <Button
        ref={button}
        look={isTurn ? 'solid' : 'line'}
        size="md"
        busy={busy ?? (!data || (!grant && (!canAllow(data) || ticked.length === 0)))}
        onClick={() => data && change(data)}
      >
        {grant ? t('Disallow') : t('Allow')}
      </Button>
      {(error || unread) && <Notice tone="bad">{error || unread}</Notice>}
      {isWithheld && (
        <Notice tone="warn">
          {t(
            'Your default model hears nothing of accounts: their data goes only to a model behind HTTPS. Choose another model for the Agents that shall use this account.',
          )}
        </Notice>
      )}
      {grant && <AgentChoice connectionId={id} />}
    </section>
  );
}

/** To the choice of the agent, where there is one. */
const goOn = (section: HTMLElement | null) =>
  (section?.querySelector<HTMLElement>(':is([role=combobox], select)') ?? section)?.focus();

function headingOf(access: Access | undefined): string {
  if (!access?.status.grant) return t('Allow this connection for the app');
  return access.status.active
    ? t('App access allowed; assign accounts in Agent Settings')
    : t('App access paused — check sign-in and connection status');
}
