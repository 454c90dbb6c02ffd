export { AgentSession } from './agent-session.js';
export type { CacheWarmingMode, CacheWarmingStatus } from './cache-warmer.js';
export { type AgentSessionOptions, createAgentSession } from './create-agent-session.js';
export type { AgentSessionEvent, AgentSessionListener, MessageUpdate } from './events.js';
export type { Agent } from './session-state.js';
