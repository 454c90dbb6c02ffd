// Lets a program that the host starts run from the sources as they stand: NODE_OPTIONS names this file.
import { useSources } from './thread-sources.mjs';

useSources();
