import { agents } from './agents/screen.js';
import { chat } from './chat/screen.js';
import { configuration } from './configuration/screen.js';
import { outputs } from './outputs/screen.js';
import { reports } from './reports/screen.js';
import { resources } from './resources/screen.js';
import { results } from './results/screen.js';
import type { Screen } from './shared/screen.js';

/** What the window consists of, its tabs in this order. */
export const screens: readonly Screen[] = [chat, agents, outputs, reports, results, resources, configuration];
