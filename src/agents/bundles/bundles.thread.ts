import { threadWork } from '../../kernel/threads/thread-work.js';
import { copyOwnFiles, openImport } from './open-import.js';
import { packBundle } from './pack-bundle.js';
import { previewBundle } from './preview-bundle.js';

export const work = threadWork({ packBundle, previewBundle, openImport, copyOwnFiles });
