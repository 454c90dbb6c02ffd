import { ChevronLeft, ChevronRight, Package, RefreshCw } from 'lucide-react';
import { useEffect, useState } from 'react';
import { Button } from '../../shared/kit/button.js';
import { Confirm } from '../../shared/kit/confirm.js';
import { Empty } from '../../shared/kit/empty.js';
import { Field, TextField } from '../../shared/kit/field.js';
import { FocusKeeper } from '../../shared/kit/focus-keeper.js';
import { Form } from '../../shared/kit/form.js';
import { intoView } from '../../shared/kit/into-view.js';
import { Notice } from '../../shared/kit/notice.js';
import { Section } from '../../shared/kit/section.js';
import { Skeleton } from '../../shared/kit/skeleton.js';
import { useUiLocale } from '../../shared/language/locale.js';
import { t } from '../../shared/language/translate.js';
import type { PanelProps } from '../../shared/screen.js';
import { useStore } from '../../shared/store.js';
import { useActive } from '../../shared/use-active.js';
import { AgentNames } from '../shared/agent-names.js';
import { PluginDesk } from './plugin-desk.js';
import { PluginRow } from './plugin-row.js';

/** The packages that the user has installed for all agents. */
export function PiPlugins({ api }: PanelProps) {
  useUiLocale();
  const [desk] = useState(() => new PluginDesk(api));
  const active = useActive();
  useEffect(() => (active ? desk.start() : undefined), [desk, active]);
  const { source, page, offset, removing, busy, error } = useStore(desk, (state) => state);
  const next = page?.nextOffset ?? undefined;

  return (
    <>
      <Section
        title={t('Pi plugins')}
        hint={t(
          'Install tools once in Global Resources, then select packages in Agent Settings. New packages are not automatically assigned.',
        )}
      >
        <Notice tone="warn">
          {t(
            'Install trusted packages only: package scripts and extensions run with your desktop account’s access. npm and Git sources require their command-line tools. Terminal-only plugins need Pi’s terminal interface.',
          )}
        </Notice>
        <Form onSubmit={() => void desk.install()}>
          <Field
            label={t('Pi package source')}
            hint={t('Paste a package source or the pi install command from its package page.')}
          >
            <div className="flex flex-wrap gap-2">
              <TextField
                spellCheck={false}
                autoComplete="off"
                placeholder={t('npm:package or pi install npm:package')}
                className="min-w-48 flex-1"
                value={source}
                onChange={({ target }) => desk.set({ source: target.value })}
              />
              <Button type="submit" look="solid" size="md" busy={busy ?? !source.trim()}>
                {t('Install plugin')}
              </Button>
            </div>
          </Field>
        </Form>
        {error && (
          <div ref={intoView} className="scroll-my-4">
            <Notice tone="bad">{error}</Notice>
          </div>
        )}
        <FocusKeeper className="grid gap-3 outline-0">
          {!page && !error && <Skeleton label={t('Loading plugins…')} rows={3} rowClass="h-13" />}
          {page?.items.length === 0 && <Empty icon={Package} title={t('No Pi plugins installed.')} />}
          {page && page.items.length > 0 && (
            <ul aria-label={t('Pi plugins')} className="divide-y divide-line border-y border-line">
              {page.items.map((receipt) => (
                <PluginRow key={receipt.id} desk={desk} receipt={receipt} busy={busy} />
              ))}
            </ul>
          )}
          <p className="text-xs text-pretty text-ink-3">
            {t(
              'Local paths remain references. Remove stops future loading and keeps cached files. Cancel activation waits for the installer to finish and cannot undo installation scripts. Agent Settings controls which packages can load.',
            )}
          </p>
          <div className="flex flex-wrap gap-2">
            <Button icon={RefreshCw} look="line" onClick={() => void desk.refresh()}>
              {t('Refresh')}
            </Button>
            {offset > 0 && (
              <Button icon={ChevronLeft} look="line" onClick={() => void desk.turn()}>
                {t('Previous')}
              </Button>
            )}
            {next !== undefined && (
              <Button icon={ChevronRight} look="line" onClick={() => void desk.turn(next)}>
                {t('Next')}
              </Button>
            )}
          </div>
        </FocusKeeper>
      </Section>
      {removing && (
        <Confirm
          title={t('Confirm resource change')}
          act={t('Confirm')}
          acting={t('Removing…')}
          onConfirm={() => desk.remove(removing.receipt)}
          onClose={() => desk.set({ removing: undefined })}
        >
          <div className="grid gap-2">
            <p className="font-medium text-ink">{removing.receipt.source}</p>
            <p>{t('This changes availability on the next execution. Saved assignments and versions remain.')}</p>
            <p>
              {t('Affected Agents')}:{' '}
              {removing.usedBy.length > 0 ? <AgentNames names={removing.usedBy} /> : t('No Agents')}
            </p>
          </div>
        </Confirm>
      )}
    </>
  );
}
