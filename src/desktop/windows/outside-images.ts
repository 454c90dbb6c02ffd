import { PROJECT_ADDRESS } from '../../contracts/application.js';
import type { OutsideRule } from '../../platform/desktop.js';

/** Reports show images of the web. The server of the map's tiles wants to know who asks. */
export function outsideImages(version: string): OutsideRule {
  const named = { 'User-Agent': `ruravo/${version} (+${PROJECT_ADDRESS})`, Referer: `${PROJECT_ADDRESS}/` };
  return ({ protocol, hostname }) => {
    if (protocol !== 'https:') return undefined;
    return hostname === 'tile.openstreetmap.org' ? named : {};
  };
}
