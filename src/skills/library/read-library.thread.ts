import { threadWork } from '../../kernel/threads/thread-work.js';
import { readLibrary } from './read-library.js';

export const work = threadWork({ readLibrary });
