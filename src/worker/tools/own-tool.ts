import type { Tool } from '@ulmira/pi-runtime';
import type { BuiltInToolName } from '../../contracts/agents/tools.js';

/** A tool of the application itself. Only one that `builtInTools` describes can be offered. */
export type OwnTool = Tool & { readonly name: BuiltInToolName };
