import { uploads as family } from '../../contracts/agents/uploads.js';
import { serve } from '../../contracts/serve.js';
import type { KeptVersions } from '../kept-versions.js';
import type { ResourceUploads } from '../uploads/resource-uploads.js';

export interface UploadServices {
  readonly uploads: ResourceUploads;
  readonly versions: KeptVersions;
}

export const uploadHandlers = ({ uploads, versions }: UploadServices) =>
  serve(family, {
    'resources.begin': (upload) => uploads.begin(upload),
    'resources.chunk': (chunk) => uploads.chunk(chunk),
    'resources.commit': async (upload, { agent }) => uploads.commit(upload, await versions.before(agent)),
    'resources.discard': (upload) => uploads.discard(upload),
  });
