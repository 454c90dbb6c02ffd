import { agents } from './agents/agents.js';
import { guides } from './agents/guides.js';
import { memory } from './agents/memory.js';
import { organization } from './agents/organization.js';
import { resources } from './agents/resources.js';
import { sessions } from './agents/sessions.js';
import { desktop } from './desktop/desktop.js';
import { discovery } from './discovery.js';
import { execution } from './executions/executions.js';
import { routing } from './executions/routing.js';
import { codexAuth } from './models/codex-auth.js';
import { provider } from './models/models.js';
import { piRuntime } from './models/runtime-update.js';
import type { Family } from './operation.js';
import { settings } from './settings/settings.js';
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
