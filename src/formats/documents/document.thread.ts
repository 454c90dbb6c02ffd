import { threadWork } from '../../kernel/threads/thread-work.js';
import { documentText } from './document-text.js';

export const work = threadWork({ text: documentText });
