import { z } from 'zod';
import { APPLICATION_NAME } from '../application.js';
import { DesktopSettingsSchema, defaultDesktopSettings } from '../desktop/desktop.js';
import { isRecord } from '../json.js';
import { CacheSettingsSchema, defaultCacheSettings } from '../models/cache.js';
import { defaultModelProfiles, ModelProfilesSchema, ModelTierSchema } from '../models/provider.js';
import type { Family } from '../operation.js';
import { trimmedText } from '../text.js';

/** Each switch allows one use of the Kivo chooser. */
export const KivoSettingsSchema = z.strictObject({
  promptCategories: z.boolean().describe('Allow Kivo to suggest a category for a prompt example.'),
  avatars: z.boolean().describe('Allow Kivo to select user Agent avatar icons.'),
  ontology: z.boolean().describe('Allow Kivo to match requests to workspace ontology entities.'),
  routing: z.boolean().describe('Allow Kivo specialist routing; disabled uses the language model.'),
});
export type KivoSettingsSchema = z.output<typeof KivoSettingsSchema>;

/** The upper end is the largest whole second that a timer of 31 bits of milliseconds can wait. */
export const ExecutionTimeoutSecondsSchema = z
  .int()
  .min(1)
  .max(2_147_483)
  .nullable()
  .describe(
    'Execution wall-clock limit in seconds; null means unlimited (default). Applies to new executions; Stop remains available.',
  );

export const OutputDiagnosticsEnabledSchema = z
  .boolean()
  .describe(
    'Run non-blocking layout and quality diagnostics on generated outputs (.pptx, .docx, .ui.json, .md, .csv) so Agents can self-polish once when warnings are detected; true by default.',
  );

const folder = trimmedText(0, 1_024).nullable();
const uiLanguage = z
  .enum(['system', 'en', 'zh-TW'])
  .optional()
  .describe(
    'Desktop interface language; omitted/system follows the computer language. Does not translate conversation content.',
  );
const workspaceName = trimmedText(1, 80);
const workspaceDirectory = folder
  .optional()
  .describe('Absolute workspace folder; blank/null uses the application data folder.');
const outputDirectory = folder
  .optional()
  .describe('Absolute folder inside workspace; blank/null uses workspace/output. Files are not moved.');

/** The settings file. Records have a `prefault`, which makes each settings record its own copy. */
export const SettingsSchema = z.strictObject({
  uiLanguage,
  desktop: DesktopSettingsSchema.prefault(defaultDesktopSettings),
  brandName: trimmedText(1, 40)
    .default(APPLICATION_NAME)
    .describe('Read-only application name embedded at build time.'),
  workspaceName,
  workspaceDirectory,
  outputDirectory,
  modelProfiles: ModelProfilesSchema.prefault(defaultModelProfiles),
  defaultTier: ModelTierSchema.default('medium'),
  executionTimeoutSeconds: ExecutionTimeoutSecondsSchema.default(null),
  outputDiagnostics: OutputDiagnosticsEnabledSchema.default(true),
  cache: CacheSettingsSchema.prefault(defaultCacheSettings),
  kivo: KivoSettingsSchema.prefault({ promptCategories: true, avatars: true, ontology: true, routing: true }),
});
export type SettingsSchema = z.output<typeof SettingsSchema>;

/** In force until a settings file exists. */
export const defaultSettings: SettingsSchema = SettingsSchema.parse({ workspaceName: 'My workspace' });

/** `desktop` and `kivo` are merged into the saved records; every other field replaces the saved one. */
export const SettingsPatchSchema = z
  .strictObject({
    uiLanguage,
    desktop: DesktopSettingsSchema.partial().optional(),
    workspaceName: workspaceName.optional(),
    workspaceDirectory,
    outputDirectory,
    modelProfiles: ModelProfilesSchema.optional(),
    defaultTier: ModelTierSchema.optional(),
    executionTimeoutSeconds: ExecutionTimeoutSecondsSchema.optional(),
    outputDiagnostics: OutputDiagnosticsEnabledSchema.optional(),
    cache: CacheSettingsSchema.optional(),
    kivo: KivoSettingsSchema.partial({ promptCategories: true, ontology: true }).optional(),
  })
  .refine((patch) => Object.values(patch).some((value) => value !== undefined), 'Provide at least one setting.')
  .meta({ minProperties: 1 });
export type SettingsPatchSchema = z.output<typeof SettingsPatchSchema>;

/** What is missing in a stored record, and in the records within, comes from the defaults. */
const completed = (stored: object, defaults: object): Record<string, unknown> => {
  const added = Object.entries(defaults).map(([field, value]) => {
    const own = Reflect.get(stored, field);
    return [field, own === undefined ? value : isRecord(own) && isRecord(value) ? completed(own, value) : own];
  });
  return { ...stored, ...Object.fromEntries(added) };
};

/** Brings the parsed settings file of an earlier version up to date, or one written by hand. What is wrong in it stays wrong. */
export function migrateSettings(stored: unknown): unknown {
  if (!isRecord(stored)) return stored;
  const { modelProfile, ...settings } = stored;
  settings.brandName = APPLICATION_NAME;
  if (isRecord(settings.kivo) && 'routing' in settings.kivo) {
    const { routing } = settings.kivo;
    settings.kivo = { ontology: routing, promptCategories: routing, ...settings.kivo };
  }
  if (modelProfile != null && !('modelProfiles' in settings)) {
    settings.modelProfiles = { high: modelProfile, medium: modelProfile, low: modelProfile };
  }
  return completed(settings, defaultSettings);
}

export const settings = {
  'settings.get': {
    summary: 'Inspect committed application settings.',
    mutation: false,
    agents: 'allowed',
    shows: 'nothing',
    input: z.strictObject({}),
    reply: SettingsSchema,
    errors: [],
    examples: ['ruruvevev settings get'],
  },
  'settings.update': {
    summary: 'Validate and save a settings patch. Repeat with the same values safely.',
    mutation: true,
    changes: 'user',
    agents: 'allowed',
    shows: 'nothing',
    needs: ['workspace'],
    input: SettingsPatchSchema,
    reply: SettingsSchema,
    errors: ['SAVE_FAILED', 'OUTPUT_PATH_INVALID'],
    constraints: [
      'Fields left out keep their values. desktop and kivo are merged field by field; every other field replaces the saved one whole, so supply all of modelProfiles or cache.',
      'A refused patch changes no setting.',
      'Workspace and output folder must be absolute paths, the output folder inside the workspace and not the workspace itself. No files are moved.',
      'Neither folder can change while scheduled work runs, nor the workspace while any work runs.',
    ],
    examples: [
      `ruruvevev settings update '{"desktop":{"autoHideMinutes":5,"keepRunning":true}}'`,
      `ruruvevev settings update '{"workspaceName":"Network operations"}'`,
      `ruruvevev settings update '{"uiLanguage":"zh-TW"}'`,
      `ruruvevev settings update '{"kivo":{"avatars":true,"routing":false}}'`,
      'ruruvevev call settings.update --input-file settings-patch.json',
    ],
    verify: 'settings.get; restart app; settings.get',
  },
} as const satisfies Family;
