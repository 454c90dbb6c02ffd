import { Download, FolderOpen, Maximize2, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { shownPath } from '../../../contracts/file-name.js';
import { ask, type Bridge, otherwise } from '../../shared/bridge.js';
import { Button } from '../../shared/kit/button.js';
import { Confirm } from '../../shared/kit/confirm.js';
import { t } from '../../shared/language/translate.js';
import { openOutput } from '../../shared/open-output.js';
import type { Acts } from '../../shared/use-act.js';
import type { PreviewView } from '../preview/use-preview.js';

interface Props {
  api: Bridge;
  path: string;
  view: PreviewView;
  /** Shared with all that changes files: one at a time. */
  acts: Acts<string>;
  onDeleted: () => void;
}

export function FileActions({ api, path, view: { preview, error }, acts: { busy, act }, onDeleted }: Props) {
  const [deleting, setDeleting] = useState<{ path: string; sha256: string }>();
  const lost = t('File operation failed.');
  const saveAs = () =>
    act('saving', async () => ((await ask(api, 'output.saveAs', { path })).saved ? t('File saved.') : undefined), lost);
  const reveal = () => act('revealing', async () => void (await ask(api, 'output.reveal', { path })), lost);
  /** The user deletes the version on the screen. Of a file that cannot be shown, it is the one that is there now. */
  const prepare = () =>
    act(
      'inspecting',
      async () => {
        const { sha256 } = preview ?? (await ask(api, 'output.stat', { path }));
        setDeleting({ path, sha256 });
      },
      t('Could not inspect output.'),
    );
  const remove = async ({ path, sha256 }: { path: string; sha256: string }) => {
    const request = { path, expectedSha256: sha256, confirm: true } as const;
    await ask(api, 'output.delete', request).catch(otherwise(t('Could not delete output.')));
    onDeleted();
  };

  return (
    <>
      <Button icon={Download} busy={busy} onClick={() => void saveAs()}>
        {t('Save as')}
      </Button>
      <Button icon={FolderOpen} busy={busy} onClick={() => void reveal()}>
        {revealLabel()}
      </Button>
      {(preview || error) && (
        <Button look="risky" icon={Trash2} busy={busy} onClick={() => void prepare()}>
          {t('Delete file')}
        </Button>
      )}
      {preview && (
        <Button icon={Maximize2} onClick={() => openOutput(path)}>
          {t('Open')}
        </Button>
      )}
      {deleting && (
        <Confirm
          title={t('Delete output file?')}
          act={t('Delete file')}
          acting={t('Deleting…')}
          onConfirm={() => remove(deleting)}
          onClose={() => setDeleting(undefined)}
        >
          {t('{v0} will be removed from Output. A backup is kept in the deleted folder.', {
            v0: shownPath(deleting.path),
          })}
        </Confirm>
      )}
    </>
  );
}

function revealLabel(): string {
  if (navigator.userAgent.includes('Mac')) return t('Show in Finder');
  return navigator.userAgent.includes('Windows') ? t('Show in File Explorer') : t('Show in file manager');
}
