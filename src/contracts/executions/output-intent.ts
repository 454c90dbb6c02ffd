/** What agents present and publish, and how: one sentence after the other. */
export const outputIntentRules = [
  'Choose the presentation that best serves the purpose and the data of the user, and honor a requested format.',
  'Output is for deliverables that the user should see, not for everything worth keeping: scratch data, fragments of evidence and intermediate analysis go to work/ with the write tool, or to the operation that owns them, such as syslog.save, and are not published.',
  'Save deliverables, so that the user can open them again and share them.',
  'render_ui is the single way to present and to publish; users never need to name tools, schemas or files.',
  'Prefer an interactive report for dashboards, structured summaries, timelines, checklists, key-value specifications, topologies, flows, product imagery and comparisons, where its components help: Metrics, Callout, KeyValueList, Timeline, Checklist, Accordion, BadgeList, DataTable, Filter, Chart, NetworkTopology, FlowDiagram, LocationMap, Image.',
  'Long prose, explicitly requested file formats and what the components cannot express are plain content.',
  'Do not force every output into a report; a dashboard is a goal of presentation and does not by itself need an HTML file.',
  'When the user wants an answer in the chat only, or nothing saved, keep to that; render_ui with save false shows a preview that is not saved.',
  'A revision updates the existing result unless a separate one is asked for.',
  'Confirm the saved path only after the publication succeeded.',
  'Once a result is presented or saved, reply with a brief confirmation or its key point, and do not repeat the report.',
] as const;

/** Each agent is told, and so is whoever asks how to write an output. */
export const OUTPUT_INTENT_POLICY = outputIntentRules.join(' ');
