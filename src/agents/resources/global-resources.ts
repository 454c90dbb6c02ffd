import type { ResourceSelectionSchema } from '../../contracts/agents/resource-selection.js';

type Selection = Pick<ResourceSelectionSchema, 'skills'>;

/** What the services of the agents ask of the skills that the user keeps for all agents. */
export interface SkillLibrary {
  /** Throws unless every selected skill is there and has a name of its own. */
  validate(selection: Selection): Promise<void>;
  /** Every selected skill in the order of the selection, whatever has become of it. */
  transfer(selection: Selection): Promise<
    readonly {
      readonly id: string;
      readonly version: string;
      readonly enabled: boolean;
      /** Null when the version is gone. */
      readonly files: ReadonlyMap<string, string> | null;
    }[]
  >;
  /** The texts of the selected skills that are enabled, by their paths in the agent's folder. */
  snapshot(selection: Selection): Promise<ReadonlyMap<string, string>>;
}

/** What they ask of the packages for the agent runtime that the user has installed. */
export interface PiPlugins {
  inventory(): Promise<readonly { readonly id: string; readonly path: string; readonly enabled: boolean }[]>;
}
