import { HISTORY_RESOURCE_TOOLS, RESOURCE_TOOL_NAMES } from '../../contracts/agents/resource-selection.js';
import { Section } from '../shared/kit/section.js';
import { phrase, t } from '../shared/language/translate.js';

const toolDescriptions = {
  read: phrase('Read files available to the Agent.'),
  write: phrase("Create or replace files in the Agent's working area."),
  edit: phrase('Make targeted changes to existing files.'),
  grep: phrase('Search file contents for matching text.'),
  find: phrase('Find files by name or path pattern.'),
  ls: phrase('List files and folders.'),
  ruruvevev: phrase("Use application operations, subject to the Agent's permissions."),
  write_output: phrase('Save a file as a user-facing deliverable.'),
  render_ui: phrase('Create an interactive report for the Output page.'),
  codemode: phrase('Combine available tools with JavaScript; does not grant Bash or new access.'),
  site_history_overview: phrase('Summarize saved site history and available time ranges.'),
  site_history_details: phrase('Read detailed evidence from saved site history.'),
  syslog_review_batch: phrase('Read a bounded batch of syslog evidence for review.'),
  syslog_save_batch: phrase('Save the results of a syslog review batch.'),
};

/** The tools that come with the application. Each agent's settings say which of them it has. */
export const BuiltInTools = () => (
  <Section title={t('Built-in tools')}>
    <ul className="grid grid-cols-2 gap-x-6 gap-y-3 max-[720px]:grid-cols-1">
      {[...RESOURCE_TOOL_NAMES, ...HISTORY_RESOURCE_TOOLS].map((name) => (
        <li key={name}>
          <p className="font-mono text-xs font-medium">{name}</p>
          <p className="text-pretty text-ink-2">{t(toolDescriptions[name])}</p>
        </li>
      ))}
    </ul>
    <p className="text-xs text-ink-3">{t('Included with the application. Choose availability in Agent Settings.')}</p>
  </Section>
);
