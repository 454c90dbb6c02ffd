import { Maximize, Minus, Plus, X } from 'lucide-react';
import { Dialog as Radix } from 'radix-ui';
import { use, useRef, useState } from 'react';
import { FadeAway } from '../kit/fade-away.js';
import { IconButton } from '../kit/icon-button.js';
import { LayerPlace } from '../kit/layer-place.js';
import { t } from '../language/translate.js';
import type { Size } from './frame-size.js';

interface Props {
  src: string;
  alt: string;
  caption: string;
  own: Size;
  onClose: () => void;
}

const MAX_ZOOM = 4;

/** Shows an image over the whole window, as large as it likes. */
export function ImageViewer({ src, alt, caption, own, onClose }: Props) {
  const [opener] = useState(() => document.activeElement);
  const [zoom, setZoom] = useState(1);
  const close = useRef<HTMLButtonElement>(null);
  return (
    <Radix.Root open onOpenChange={(open) => open || onClose()}>
      <Radix.Portal container={use(LayerPlace)}>
        <Radix.Overlay className="fixed inset-0 z-40 grid animate-menu place-items-center bg-scrim">
          <Radix.Content
            aria-describedby={undefined}
            onOpenAutoFocus={(event) => {
              event.preventDefault();
              close.current?.focus();
            }}
            onCloseAutoFocus={() => opener instanceof HTMLElement && opener.focus()}
            className="flex h-[92dvh] w-[94vw] animate-dialog flex-col overflow-hidden rounded-xl border border-line bg-raised shadow-float outline-0"
          >
            <Radix.Title className="sr-only">{t('Image viewer')}</Radix.Title>
            <header className="flex items-center gap-1 border-b border-line py-2 pr-3 pl-4">
              <p className="line-clamp-2 min-w-0 flex-1 font-medium wrap-anywhere">{caption}</p>
              <IconButton icon={Maximize} label={t('Fit image')} onClick={() => setZoom(1)} />
              <IconButton icon={Minus} label={t('Zoom out')} busy={zoom <= 1} onClick={() => setZoom(zoom - 0.5)} />
              <IconButton
                icon={Plus}
                label={t('Zoom in')}
                busy={zoom >= MAX_ZOOM}
                onClick={() => setZoom(zoom + 0.5)}
              />
              <IconButton ref={close} icon={X} label={t('Close image')} onClick={onClose} />
            </header>
            {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys scroll it */}
            <div tabIndex={0} className="min-h-0 flex-1 overflow-auto bg-canvas -outline-offset-2">
              <div className="grid place-items-center" style={{ width: `${zoom * 100}%`, height: `${zoom * 100}%` }}>
                <img
                  src={src}
                  alt={alt}
                  referrerPolicy="no-referrer"
                  draggable={false}
                  className="max-h-full max-w-full"
                  style={{ width: own.width * zoom, height: own.height * zoom, objectFit: 'contain' }}
                />
              </div>
            </div>
            <FadeAway />
          </Radix.Content>
        </Radix.Overlay>
      </Radix.Portal>
    </Radix.Root>
  );
}
