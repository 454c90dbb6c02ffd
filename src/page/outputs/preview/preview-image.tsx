import { useEffect, useState } from 'react';
import { shownPath } from '../../../contracts/file-name.js';
import { Notice } from '../../shared/kit/notice.js';
import type { Preview } from './read-preview.js';

export function PreviewImage({ preview: { path, text, bytes } }: { preview: Preview }) {
  const [address, setAddress] = useState('');
  const [damaged, setDamaged] = useState('');
  useEffect(() => {
    // An address of the page's own would give the programs in a drawing the rights of the page.
    const own = bytes ? URL.createObjectURL(bytes) : `data:image/svg+xml,${encodeURIComponent(text)}`;
    setAddress(own);
    return () => URL.revokeObjectURL(own);
  }, [text, bytes]);
  if (!address) return null;
  if (damaged === address) {
    return <Notice tone="bad">The image could not be decoded. It may be damaged or unsupported.</Notice>;
  }
  return (
    <img
      src={address}
      alt={shownPath(path)}
      draggable={false}
      onError={() => setDamaged(address)}
      className="max-w-full self-start rounded-md"
    />
  );
}
