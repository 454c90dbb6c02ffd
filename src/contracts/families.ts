import { agents } from './agents.js';
import { codexAuth } from './codex-auth.js';
import { desktop } from './desktop.js';
import { discovery } from './discovery.js';
import { execution } from './execution-operations.js';
import { guides } from './guides.js';
import { memory } from './memory.js';
import type { Family } from './operation.js';
import { organization } from './organization.js';
import { provider } from './provider-operations.js';
import { resources } from './resources.js';
import { routing } from './routing.js';
import { piRuntime } from './runtime-update.js';
import { sessions } from './sessions.js';
import { settings } from './settings.js';
import { app } from './status.js';

/** Every family that is described. The host registers those whose services it has. */
export const families = [
  desktop,
  execution,
  routing,
  agents,
  organization,
  resources,
  sessions,
  memory,
  codexAuth,
  provider,
  guides,
  piRuntime,
  discovery,
  settings,
  app,
] as const satisfies readonly Family[];
