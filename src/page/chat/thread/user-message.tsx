import { FileText } from 'lucide-react';
import { memo } from 'react';
import { imageDataUrl } from '../../../contracts/executions/attachments.js';
import { shownPath } from '../../../contracts/file-name.js';
import { withoutContext } from '../../shared/creation-messages.js';
import { Badge } from '../../shared/kit/badge.js';
import { useUiLocale } from '../../shared/language/locale.js';
import { t } from '../../shared/language/translate.js';
import type { ChatMessage } from '../store/chat-message.js';
import { Picture, SavedPicture } from './picture.js';
import { TextActions } from './text-actions.js';

/** Its actions take no room: they stand in the space before the next message. */
export const UserMessage = memo(({ message }: { message: ChatMessage }) => {
  useUiLocale();
  const { images = [], files = [], attachments = [] } = message;
  const saved = images.length + files.length ? [] : attachments;
  const others = [...files, ...saved.filter(({ sha256 }) => !sha256)];
  const pictures = saved.filter(({ sha256 }) => sha256);
  const text = withoutContext(message.text);
  return (
    <article data-message tabIndex={-1} className="relative grid justify-items-end gap-2">
      {others.length > 0 && (
        // biome-ignore lint/a11y/useSemanticElements: it is no part of a form
        <div role="group" aria-label={t('Uploaded files')} className="flex flex-wrap justify-end gap-1">
          {others.map(({ name }, index) => (
            <Badge key={index} icon={FileText}>
              <span className="max-w-60 truncate">{shownPath(name)}</span>
            </Badge>
          ))}
        </div>
      )}
      {images.length + pictures.length > 0 && (
        <div className="flex flex-wrap justify-end gap-2">
          {images.map((image, index) => (
            <Picture key={index} source={imageDataUrl(image)} name={image.name} />
          ))}
          {pictures.map(({ name, sha256 = '' }, index) => (
            <SavedPicture key={index} name={name} sha256={sha256} />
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
