import { ImageOff } from 'lucide-react';
import { type ReactNode, use, useEffect, useState } from 'react';
import type { Bridge } from '../bridge.js';
import { Button } from '../kit/button.js';
import { useUiLocale } from '../language/locale.js';
import { phrase, t } from '../language/translate.js';
import { ExternalLink } from '../markdown/external-link.js';
import { ForeignPictures } from './foreign-pictures.js';
import { frameStyle, type ImageProps, type Size, widthOf } from './frame-size.js';
import { ImageViewer } from './image-viewer.js';
import { resolveOutputImage } from './output-image.js';

const MAX_IMAGE_PIXELS = 40_000_000;

interface Props extends ImageProps {
  /** Reads images of the output folder. */
  api?: Bridge | undefined;
}

/** An image with its caption, which can be looked at closely. Texts hold it too, so it consists of parts of a line. */
export const ReportImage = (props: Props) => <ImageContent key={JSON.stringify(props.source)} {...props} />;

function ImageContent({ api, source, alt, caption, size, fit, aspectRatio, attribution }: Props) {
  useUiLocale();
  const mustAsk = use(ForeignPictures) === 'ask' && source.kind === 'remote';
  const [attempt, setAttempt] = useState(0);
  const again = () => setAttempt(attempt + 1);
  return (
    <span className="inline-grid max-w-full gap-1 align-top" style={{ width: widthOf(size) }}>
      {mustAsk && attempt === 0 ? (
        <Place alt={alt} action={t('Load image')} onAction={again}>
          {t('This image is on {host}.', { host: new URL(source.url).host })}
        </Place>
      ) : (
        <Picture key={attempt} {...{ api, source, alt, caption, size, fit, aspectRatio }} onRetry={again} />
      )}
      {caption && <span className="text-xs text-pretty wrap-anywhere text-ink-2">{caption}</span>}
      {attribution && (
        <span className="text-xs wrap-anywhere text-ink-3 [&>a]:underline">
          <ExternalLink href={attribution.url}>{attribution.label}</ExternalLink>
        </span>
      )}
    </span>
  );
}

interface PictureProps extends Omit<Props, 'attribution'> {
  onRetry: () => void;
}

/** One attempt to load an image. */
function Picture({ api, source, alt, caption, size, fit, aspectRatio, onRetry }: PictureProps) {
  const [src, setSrc] = useState(source.kind === 'remote' ? source.url : undefined);
  const [own, setOwn] = useState<Size>();
  const [error, setError] = useState('');
  const [isOpen, setOpen] = useState(false);

  useEffect(() => {
    if (source.kind === 'remote' || !api) return;
    const ended = new AbortController();
    let address = '';
    resolveOutputImage(api, source, ended.signal).then(
      (blob) => {
        if (ended.signal.aborted) return;
        address = URL.createObjectURL(blob);
        setSrc(address);
      },
      (failure: Error) => ended.signal.aborted || setError(failure.message || unloadable),
    );
    return () => {
      ended.abort();
      URL.revokeObjectURL(address);
    };
  }, [api]); // the source stays: another one has another view

  const decoded = ({ naturalWidth: width, naturalHeight: height }: HTMLImageElement) => {
    if (width * height > MAX_IMAGE_PIXELS) setError(phrase('Image exceeds the 40 megapixel limit.'));
    else if (width * height === 0) setError(unloadable);
    else setOwn({ width, height });
  };

  if (error) {
    return (
      <Place alt={alt} action={t('Retry image')} onAction={onRetry}>
        {t(error)}
      </Place>
    );
  }
  return (
    <>
      <button
        type="button"
        aria-label={t('Enlarge image: {v0}', { v0: alt })}
        disabled={!own}
        onClick={() => setOpen(true)}
        className="relative grid cursor-zoom-in place-items-center overflow-hidden rounded-md disabled:cursor-default disabled:bg-fill"
        style={frameStyle({ size, aspectRatio }, own)}
      >
        {src && (
          <img
            src={src}
            alt={alt}
            loading="lazy"
            decoding="async"
            referrerPolicy="no-referrer"
            draggable={false}
            onLoad={({ currentTarget }) => decoded(currentTarget)}
            onError={() => setError(unloadable)}
            className={fit === 'cover' ? 'size-full object-cover' : 'max-h-full max-w-full'}
            style={{ visibility: own ? undefined : 'hidden' }}
          />
        )}
        {!own && (
          <span role="status" className="absolute animate-late text-xs text-ink-3">
            {t('Loading image…')}
          </span>
        )}
      </button>
      {isOpen && src && own && (
        <ImageViewer src={src} alt={alt} caption={caption || alt} own={own} onClose={() => setOpen(false)} />
      )}
    </>
  );
}

const unloadable = phrase('Unable to load image.');

interface PlaceProps {
  alt: string;
  children: ReactNode;
  action: string;
  onAction: () => void;
}

/** Stands where an image is not shown. */
const Place = ({ alt, children, action, onAction }: PlaceProps) => (
  <span
    role="status"
    className="grid justify-items-start gap-1 rounded-md border border-dashed border-line-mid bg-raised px-3 py-2 text-sm"
  >
    <span className="flex min-w-0 gap-2">
      <ImageOff aria-hidden className="mt-0.5 size-4 shrink-0 text-ink-3" strokeWidth={1.75} />
      <span className="min-w-0 font-medium wrap-anywhere">{alt}</span>
    </span>
    <span className="text-pretty wrap-anywhere text-ink-2">{children}</span>
    <Button look="line" onClick={onAction}>
      {action}
    </Button>
  </span>
);
