import { FileText, Image, Paperclip, type X } from 'lucide-react';
import { type ChangeEvent, type DragEvent, type ReactNode, useEffect, useMemo, useRef, useState } from 'react';
import {
  CHAT_IMAGE_TYPES,
  imageDataUrl,
  MAX_CHAT_FILES,
  MAX_CHAT_IMAGES,
} from '../../../contracts/executions/attachments.js';
import { isBusy } from '../../shared/chat-store.js';
import { Button } from '../../shared/kit/button.js';
import { classes } from '../../shared/kit/classes.js';
import { t } from '../../shared/language/translate.js';
import { useStore } from '../../shared/store.js';
import { useChat, useConversation } from '../conversation.js';
import { Staged } from './staged.js';
import { Staging } from './staging.js';

const carriesFiles = ({ dataTransfer }: DragEvent): boolean => dataTransfer.types.includes('Files');

/** The composer, and all around it the place for images and files. */
export function Attachments({ children }: { children: (isReading: boolean) => ReactNode }) {
  const { store, target, input } = useConversation();
  const context = useChat(({ contextVersion }) => contextVersion);
  // Each conversation has its own, which leaves the composer and its focus alone.
  const staging = useMemo(() => new Staging(store, target.id), [store, target.id, context]);
  useEffect(() => () => staging.end(), [staging]);
  const { isReading, error } = useStore(staging, (state) => state);
  const images = useChat(({ draftImages }) => draftImages);
  const files = useChat(({ draftFiles }) => draftFiles);
  const isClosed = useChat(isBusy) || isReading;
  const [isOver, setOver] = useState(false);
  const startedAt = useChat((chat) => chat.startedAt);
  useEffect(() => staging.forget(), [staging, startedAt]); // what was refused was meant for the message before

  /** The button that was used may be gone or closed by now. */
  const write = () => input.current?.focus();
  const onDragOver = (event: DragEvent) => {
    if (!carriesFiles(event)) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = isClosed ? 'none' : 'copy';
    setOver(!isClosed);
  };
  const onDragLeave = ({ currentTarget, relatedTarget }: DragEvent) => {
    if (!currentTarget.contains(relatedTarget as Node | null)) setOver(false);
  };
  const onDrop = (event: DragEvent) => {
    if (!carriesFiles(event)) return; // a text goes into the composer
    event.preventDefault();
    setOver(false);
    void staging.drop([...event.dataTransfer.files]);
  };

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the buttons below do the same
    <div
      onDragOver={onDragOver}
      onDragLeave={onDragLeave}
      onDrop={onDrop}
      className={classes(
        'rounded-xl',
        isOver && 'bg-accent-soft outline-2 outline-offset-4 outline-focus outline-dashed',
      )}
    >
      {isOver && (
        <p role="status" className="px-2.5 pb-2 text-accent-ink">
          {t('Drop images or files to attach')}
        </p>
      )}
      <div className="mb-2 flex flex-wrap gap-1 empty:hidden">
        <Staged
          label={t('Attached images')}
          items={images}
          disabled={isClosed}
          onChange={(left) => {
            store.setImages(target.id, left);
            write();
          }}
          picture={(image) => <img src={imageDataUrl(image)} alt="" className="size-6 rounded-sm object-cover" />}
        />
        <Staged
          label={t('Uploaded files')}
          items={files}
          disabled={isClosed}
          onChange={(left) => {
            store.setFiles(target.id, left);
            write();
          }}
          titleOf={({ name }) => `work/uploads/${name}`}
          picture={() => <FileText aria-hidden className="size-4 text-ink-3" strokeWidth={1.75} />}
        />
      </div>
      {children(isReading)}
      <div className="mt-2 flex h-6 items-center gap-0.5 pr-1 pl-2.5 text-xs text-ink-3">
        <Picker
          icon={Image}
          label={t('Attach images')}
          inputLabel={t('Choose images')}
          accept={CHAT_IMAGE_TYPES.join()}
          disabled={isClosed || images.length >= MAX_CHAT_IMAGES}
          onPick={(picked) => {
            void staging.addImages(picked);
            write();
          }}
        />
        <Picker
          icon={Paperclip}
          label={t('Upload files')}
          inputLabel={t('Choose files')}
          disabled={isClosed || files.length >= MAX_CHAT_FILES}
          onPick={(picked) => {
            void staging.addFiles(picked);
            write();
          }}
        />
        <span className="ml-auto truncate">
          {isReading
            ? t('Reading attachments…')
            : t('Drop images or files here · staged in work/uploads until you instruct how to use them')}
        </span>
      </div>
      {error && (
        <p role="alert" className="mt-1 px-4.25 text-xs text-bad-ink">
          {error}
        </p>
      )}
    </div>
  );
}

interface PickerProps {
  icon: typeof X;
  label: string;
  inputLabel: string;
  accept?: string;
  disabled: boolean;
  onPick: (files: File[]) => void;
}

function Picker({ icon, label, inputLabel, accept, disabled, onPick }: PickerProps) {
  const input = useRef<HTMLInputElement>(null);
  const onChange = ({ target }: ChangeEvent<HTMLInputElement>) => {
    onPick([...(target.files ?? [])]);
    target.value = ''; // the same file can be chosen again
  };
  return (
    <>
      <input ref={input} type="file" multiple hidden aria-label={inputLabel} accept={accept} onChange={onChange} />
      <Button size="xs" icon={icon} disabled={disabled} onClick={() => input.current?.click()}>
        {label}
      </Button>
    </>
  );
}
