import { disclosure } from '../../contracts/connections/disclosure.js';
import { serve } from '../../contracts/serve.js';
import type { DisclosureApprovals } from '../consent/disclosure-approvals.js';

export const disclosureHandlers = ({ approvals }: { readonly approvals: DisclosureApprovals }) =>
  serve(disclosure, {
    'agents.connections.preview': ({ agentId }) => approvals.preview(agentId),
    'agents.connections.approve': ({ agentId, previewId }) => approvals.approve(agentId, previewId),
    'agents.connections.revoke': ({ agentId, expectedRevision }) => approvals.revoke(agentId, expectedRevision),
    'agents.connections.status': ({ agentId }) => approvals.status(agentId),
  });
