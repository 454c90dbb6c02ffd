import { useState } from 'react';
import { ask, type Bridge } from '../../shared/bridge.js';
import { Button } from '../../shared/kit/button.js';
import { Dialog, DialogFooter } from '../../shared/kit/dialog.js';
import { t } from '../../shared/language/translate.js';
import type { Data, Input } from '../../shared/operations.js';
import { useAct } from '../../shared/use-act.js';
import { RemovalImpact } from './removal-impact.js';
import { removalTexts } from './removal-texts.js';

interface Props {
  api: Bridge;
  target: Input<'connections.removal.preview'>;
  /** Reads anew what showed the removed thing; waited for. */
  onRemoved: () => unknown;
  disabled?: boolean;
}

/** Removes an account, a setup or a connector of the user's own: only as the user has just seen it. */
export function RemoveConnection({ api, target, onRemoved, disabled }: Props) {
  const [open, setOpen] = useState(false);
  const [preview, setPreview] = useState<Data<'connections.removal.preview'>>();
  const { busy, error, act, clear } = useAct<'previewing' | 'removing'>();
  const texts = removalTexts[target.kind];

  const close = () => {
    setOpen(false);
    clear();
  };
  const inspect = () => {
    setOpen(true);
    setPreview(undefined);
    return act(
      'previewing',
      async () => setPreview(await ask(api, 'connections.removal.preview', target)),
      t('Could not inspect removal impact.'),
    );
  };
  const remove = ({ impact }: Data<'connections.removal.preview'>) =>
    act(
      'removing',
      async () => {
        try {
          await ask(api, 'connections.removal.commit', { ...target, impact, confirm: true });
          setOpen(false);
          await onRemoved();
        } catch (failure) {
          setPreview(undefined); // it may no longer be true, and must not be confirmed twice
          throw failure;
        }
      },
      t('Could not remove connection.'),
    );

  return (
    <>
      <Button disabled={disabled} busy={busy} onClick={inspect}>
        {t(texts.open)}
      </Button>
      {error && !open && (
        <p role="alert" className="text-xs text-bad-ink">
          {error}
        </p>
      )}
      {open && (
        <Dialog
          width="confirm"
          title={t(texts.title)}
          name={t(texts.name)}
          busy={busy}
          onClose={close}
          footer={
            <DialogFooter error={error}>
              <Button
                look="danger"
                size="md"
                busy={busy ?? (!preview || preview.blocker !== null)}
                onClick={() => preview && remove(preview)}
              >
                {busy ? t('Working…') : t(texts.confirm)}
              </Button>
              {/* The safe way out has the focus first. */}
              <Button autoFocus look="line" size="md" busy={busy} onClick={close}>
                {t('Keep it')}
              </Button>
              {(!preview || preview.blocker) && (
                <Button size="md" busy={busy} onClick={inspect}>
                  {t('Refresh impact')}
                </Button>
              )}
            </DialogFooter>
          }
        >
          {preview && <RemovalImpact preview={preview} />}
        </Dialog>
      )}
    </>
  );
}
