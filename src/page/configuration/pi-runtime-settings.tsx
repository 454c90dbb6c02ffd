import { useState } from 'react';
import type { RuntimeStatus } from '../../contracts/models/runtime-update.js';
import { ask, type Bridge, otherwise } from '../shared/bridge.js';
import { Button } from '../shared/kit/button.js';
import { Fact, Facts } from '../shared/kit/facts.js';
import { Notice } from '../shared/kit/notice.js';
import { t } from '../shared/language/translate.js';
import type { Input } from '../shared/operations.js';
import { Card } from '../shared/settings/card.js';
import { useAct } from '../shared/use-act.js';
import { useReading } from '../shared/use-reading.js';

type Act = 'pi.runtime.check' | 'pi.runtime.install' | 'pi.runtime.restore';

const EVERY_MS = 1_500;

/** Which version of the agent runtime works now, and which one from the next start on. Its buttons act at once. */
export function PiRuntimeSettings({ api }: { api: Bridge }) {
  const [lost, setLost] = useState(''); // stays until the user does something
  const { data: status, refresh } = useReading('pi-runtime', () => readStatus(api, setLost), EVERY_MS);
  const { busy, error, act } = useAct<Act>();
  const run = <Id extends Act>(operation: Id, input: Input<Id>) => {
    setLost('');
    return act(operation, async () => {
      await ask(api, operation, input).catch(otherwise('Pi runtime operation failed. Try again.'));
      await refresh();
    });
  };
  const failure = error || lost;
  return (
    <Card
      title={t('Pi execution runtime')}
      description={t('Update Pi independently of the app. Running Agents keep their current runtime.')}
    >
      {status ? <Runtime status={status} busy={busy} onRun={run} /> : <p role="status">{t('Loading Pi runtime…')}</p>}
      {failure && <Notice tone="bad">{t(failure)}</Notice>}
    </Card>
  );
}

async function readStatus(api: Bridge, onLost: (message: string) => void): Promise<RuntimeStatus> {
  try {
    return await ask(api, 'pi.runtime.status', {}).catch(otherwise('Could not read Pi runtime status.'));
  } catch (failure) {
    onLost((failure as Error).message);
    throw failure;
  }
}

interface Props {
  status: RuntimeStatus;
  busy: Act | undefined;
  onRun: <Id extends Act>(operation: Id, input: Input<Id>) => Promise<void>;
}

function Runtime({ status, busy, onRun }: Props) {
  const { current, bundled, next, latest, previous, phase, updateAvailable, restartRequired, message } = status;
  const isWorking = ['checking', 'installing', 'validating'].includes(phase);
  const isClosed = busy !== undefined || isWorking;
  return (
    <>
      <Facts>
        <Fact name={t('Current version')}>{current}</Fact>
        <Fact name={t('Bundled version')}>{bundled}</Fact>
        <Fact name={t('Next launch')}>{next}</Fact>
        <Fact name={t('Latest compatible version')}>{latest ?? t('Not checked')}</Fact>
      </Facts>
      <p className="text-xs text-pretty text-ink-3">
        {t(
          'These buttons act immediately and are separate from Save or Cancel. Quit and reopen the app after your Agents finish to apply a runtime change.',
        )}
      </p>
      <div className="flex flex-wrap gap-2">
        <Button look="line" busy={isClosed} onClick={() => onRun('pi.runtime.check', {})}>
          {t('Check Pi updates')}
        </Button>
        <Button
          look="solid"
          busy={isClosed || !latest}
          onClick={() => latest && onRun('pi.runtime.install', { version: latest })}
        >
          {t('Install checked version')}
        </Button>
        <Button
          look="line"
          busy={isClosed || !previous}
          onClick={() => onRun('pi.runtime.restore', { target: 'previous' })}
        >
          {t('Restore previous runtime')}
        </Button>
        <Button look="line" busy={isClosed} onClick={() => onRun('pi.runtime.restore', { target: 'bundled' })}>
          {t('Use bundled runtime')}
        </Button>
      </div>
      <div role="status" className="grid gap-1 text-pretty empty:hidden">
        {isWorking && <p>{t('Pi runtime update in progress…')}</p>}
        {restartRequired && <p>{t('Restart required to apply the selected runtime.')}</p>}
        {message && <p>{t(message)}</p>}
        {latest && !updateAvailable && phase === 'idle' && <p>{t('Pi is up to date.')}</p>}
      </div>
    </>
  );
}
