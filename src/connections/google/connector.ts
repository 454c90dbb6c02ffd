import type { ConnectorSchema } from '../../contracts/connections/connector.js';

const permission = (name: string) => `https://www.googleapis.com/auth/${name}`;
const reading = (id: string, label: string, scope: string): ConnectorSchema['capabilities'][number] => ({
  id,
  label,
  requiredScopes: [permission(scope)],
  access: 'read',
});

/** Mail, calendar and files of a person, to be read only. */
export const googleConnector: ConnectorSchema = {
  id: 'google-workspace',
  pluginId: 'google-workspace',
  version: '1',
  label: 'Google Workspace',
  capabilities: [
    reading('gmail.read', 'Read Gmail', 'gmail.readonly'),
    reading('calendar.read', 'Read Calendar', 'calendar.readonly'),
    reading('drive.read', 'Read Drive', 'drive.readonly'),
  ],
};

/** The permissions that these capabilities need. */
export const scopesOf = (capabilities: readonly string[]): string[] =>
  googleConnector.capabilities.filter(({ id }) => capabilities.includes(id)).flatMap((each) => each.requiredScopes);
