import { FileText, ImageOff } from 'lucide-react';
import { memo, useState } from 'react';
import { type ChatImageSchema, imageDataUrl } from '../../../contracts/executions/attachments.js';
import { shownPath } from '../../../contracts/file-name.js';
import { withoutContext } from '../../shared/creation-messages.js';
import { Badge } from '../../shared/kit/badge.js';
import { useUiLocale } from '../../shared/language/locale.js';
import { t } from '../../shared/language/translate.js';
import type { ChatMessage } from '../store/chat-message.js';
import { TextActions } from './text-actions.js';

/** Its actions take no room: they stand in the space before the next message. */
export const UserMessage = memo(({ message }: { message: ChatMessage }) => {
  useUiLocale();
  const { images = [], files = [], attachments = [] } = message;
  const names = images.length + files.length ? files.map(({ name }) => name) : attachments;
  const text = withoutContext(message.text);
  return (
    <article data-message tabIndex={-1} className="relative grid justify-items-end gap-2">
      {names.length > 0 && (
        // biome-ignore lint/a11y/useSemanticElements: it is no part of a form
        <div role="group" aria-label={t('Uploaded files')} className="flex flex-wrap justify-end gap-1">
          {names.map((name, index) => (
            <Badge key={index} icon={FileText}>
              <span className="max-w-60 truncate">{shownPath(name)}</span>
            </Badge>
          ))}
        </div>
      )}
      {images.length > 0 && (
        <div className="flex flex-wrap justify-end gap-2">
          {images.map((image, index) => (
            <Picture key={index} image={image} />
          ))}
        </div>
      )}
      <p className="max-w-140 rounded-lg bg-fill px-3 py-2 text-md text-pretty wrap-anywhere whitespace-pre-wrap">
        {text}
      </p>
      {message.kind === 'partial' && <p className="-mt-1 text-xs text-ink-3">{t('Not sent — execution ended')}</p>}
      <div className="absolute top-full right-0">
        <TextActions text={text} />
      </div>
    </article>
  );
});

function Picture({ image }: { image: ChatImageSchema }) {
  const [isBroken, setBroken] = useState(false);
  if (isBroken) return <Badge icon={ImageOff}>{image.name}</Badge>;
  return (
    <img
      src={imageDataUrl(image)}
      alt={image.name}
      onError={() => setBroken(true)}
      className="max-h-40 max-w-60 rounded-lg border border-line object-contain"
    />
  );
}
