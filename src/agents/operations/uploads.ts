import { uploads as family } from '../../contracts/agents/uploads.js';
import { serve } from '../../contracts/serve.js';
import type { ResourceUploads } from '../uploads/resource-uploads.js';

export const uploadHandlers = ({ uploads }: { readonly uploads: ResourceUploads }) =>
  serve(family, {
    'resources.begin': (upload) => uploads.begin(upload),
    'resources.chunk': (chunk) => uploads.chunk(chunk),
    'resources.commit': (upload) => uploads.commit(upload),
    'resources.discard': (upload) => uploads.discard(upload),
  });
