import { ImageOff } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { shownPath } from '../../../contracts/file-name.js';
import { Badge } from '../../shared/kit/badge.js';
import { t } from '../../shared/language/translate.js';
import { useConversation } from '../conversation.js';

/** So near to the view, a picture is read. */
const AHEAD = '400px 0px';

export function Picture({ source, name }: { source: string; name: string }) {
  const [isBroken, setBroken] = useState(false);
  const label = shownPath(name) || t('Image');
  if (isBroken) return <Badge icon={ImageOff}>{label}</Badge>;
  return (
    <img
      src={source}
      alt={label}
      onError={() => setBroken(true)}
      className="max-h-40 max-w-60 rounded-lg border border-line object-contain"
    />
  );
}

/** A picture of an earlier message. A long conversation can have hundreds, so it is read when somebody comes near it. */
export function SavedPicture({ sha256, name }: { sha256: string; name: string }) {
  const { store, target } = useConversation();
  const place = useRef<HTMLSpanElement>(null);
  const [source, setSource] = useState<string>();
  useEffect(() => {
    const element = place.current;
    if (!element) return;
    const gone = new AbortController();
    let address = '';
    const read = async () => {
      const picture = await store.transport.readPicture(target, sha256, gone.signal).catch(() => new Blob());
      if (gone.signal.aborted) return;
      address = URL.createObjectURL(picture);
      setSource(address);
    };
    const observer = new IntersectionObserver(
      (entries) => {
        if (!entries.at(-1)?.isIntersecting) return;
        observer.disconnect();
        void read();
      },
      { root: element.closest('section'), rootMargin: AHEAD },
    );
    observer.observe(element);
    return () => {
      gone.abort();
      observer.disconnect();
      URL.revokeObjectURL(address);
    };
  }, [store, target.id, sha256]);
  if (source) return <Picture source={source} name={name} />;
  return <span ref={place} className="h-40 w-60 rounded-lg bg-fill" />;
}
