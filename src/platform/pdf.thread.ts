import { threadWork } from '../kernel/threads/thread-work.js';
import { printPdf } from './print-pdf.js';

export const work = threadWork({ printPdf });
