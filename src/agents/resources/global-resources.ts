import type { Equipment } from '../../skills/service.js';

/** What the services of the agents ask of the skills that the user keeps for all agents. */
export type SkillLibrary = Pick<Equipment['library'], 'validate' | 'transfer' | 'snapshot'>;

/** What the services of the agents ask of the packages for the agent runtime that the user has installed. */
export type PiPlugins = Pick<Equipment['plugins'], 'inventory'>;
