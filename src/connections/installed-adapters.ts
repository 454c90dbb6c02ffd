import { join } from 'node:path';
import { openWebPage } from '../platform/opener.js';
import { findGoogleClient } from './google/client-file.js';
import { installedGoogle } from './google/installed-google.js';
import type { OutsideAdapters } from './outside-adapters.js';
import { installedVopra } from './vopra/installed-vopra.js';
import { findTorvek } from './vopra/torvek.js';

/** The adapters that have what they need on this computer. */
export async function installedAdapters(directory: string): Promise<OutsideAdapters> {
  const [torvek, client] = await Promise.all([findTorvek(), findGoogleClient(directory)]);
  return {
    ...(torvek !== undefined && { vopra: installedVopra(torvek, join(directory, 'vopra')) }),
    ...(client !== undefined && { google: installedGoogle({ client, directory, openWebPage }) }),
  };
}
