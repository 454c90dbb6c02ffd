import type { AgentImportPreviewResultSchema } from '../../contracts/agents/bundles.js';
import { JSON_PAYLOAD_BUDGET } from '../../contracts/limits.js';
import { jsonBytes } from '../../contracts/request.js';
import { firstRows } from '../../kernel/pages.js';
import { cutText } from '../../kernel/text.js';

type Preview = AgentImportPreviewResultSchema;

const short = (text: string): string => cutText(text, { jsonBytes: 800 });
const some = (texts: readonly string[]): string[] => firstRows(texts.map(short), 1_000);

/** Shortens what a reply could not hold. The notes get all the room that the lists leave, and tell what is missing. */
export function fitPreview(whole: Preview): Preview {
  if (jsonBytes(whole) <= JSON_PAYLOAD_BUDGET) return whole;
  const plugins = whole.plugins.map((plugin) => ({ ...plugin, label: short(plugin.label) }));
  const skills = whole.skills.map((skill) => ({ ...skill, source: short(skill.source) }));
  const lists = {
    connections: firstRows(whole.connections.map(shortConnection), 7_000),
    plugins: firstRows(plugins, 6_000),
    skills: firstRows(skills, 3_000),
    inputs: firstRows(whole.inputs.map(short), 3_000),
  };
  const cut = (['connections', 'plugins', 'skills', 'inputs'] as const).flatMap((name) => {
    const [shown, all] = [lists[name].length, whole[name].length];
    return shown < all ? [`${shown} of ${all} ${name}`] : [];
  });
  const told = cut.length > 0 ? `: this preview shows ${cut.join(', ')}` : '';
  const end = `\n\nShortened to fit${told}. The bundle file has everything.`;
  const preview: Preview = { ...whole, ...lists, coding: shortCoding(whole.coding), notes: end };
  const notes = cutText(whole.notes, { jsonBytes: JSON_PAYLOAD_BUDGET - jsonBytes(preview) });
  return { ...preview, notes: notes + end };
}

const shortConnection = (connection: Preview['connections'][number]): Preview['connections'][number] => ({
  id: short(connection.id),
  label: short(connection.label),
  connectorId: short(connection.connectorId),
  ...(connection.account !== undefined && { account: short(connection.account) }),
  capabilities: some(connection.capabilities),
  candidates: firstRows(connection.candidates, 1_000),
});

const shortCoding = (coding: Preview['coding']): Preview['coding'] =>
  coding && {
    projectDirectory: short(coding.projectDirectory),
    packages: some(coding.packages),
    skills: some(coding.skills),
    extensions: some(coding.extensions),
  };
