// Lets a program that the host starts run from the sources as they stand: NODE_OPTIONS names this file.
import { register } from 'node:module';

register('./thread-sources.mjs', import.meta.url);
