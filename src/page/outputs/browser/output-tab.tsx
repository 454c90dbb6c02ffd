import type { PanelProps } from '../../shared/screen.js';
import { rowOf, useFact, useSettings, workspaceOf } from '../../shared/workspace.js';
import { OutputBrowser } from './output-browser.js';

/** Begins anew in another folder, and when somebody asks for the files of an agent or that agent is gone. */
export function OutputTab({ api }: PanelProps) {
  const settings = useSettings();
  const visit = useFact(({ visits }) => visits.output);
  const agentId = useFact((state) => visit?.target.agentId && rowOf(state, visit.target.agentId)?.id);
  const start = [workspaceOf(settings), settings.outputDirectory, visit?.number, agentId];
  return <OutputBrowser key={start.join('\n')} api={api} agentId={agentId} />;
}
