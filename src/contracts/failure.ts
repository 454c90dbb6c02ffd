import { isOperationId } from './catalogue.js';

/** Every way in which a request can fail. The order is part of the published schema. */
export const errorMetadata = {
  CONNECTION_READ_FAILED: {
    message: 'The connection could not complete this read. Inspect its capability status before retrying.',
    retryable: false,
    action: 'connections.inspect',
  },
  CONNECTION_LOGIN_UNAVAILABLE: {
    message: 'Connection login prerequisites are not ready. Inspect login status for the next step.',
    retryable: false,
    action: 'connections.login.status',
  },
  CONNECTION_NOT_FOUND: { message: 'Connection was not found.', retryable: false, action: 'connections.list' },
  CONNECTION_CONFLICT: {
    message: 'Connection or page changed. Read its current state before retrying.',
    retryable: false,
    action: 'connections.inspect',
  },
  CONNECTOR_UNAVAILABLE: {
    message: 'The requested connector is not available in this application.',
    retryable: false,
    action: 'connectors.list',
  },
  CONNECTION_STORAGE_FAILED: {
    message: 'Connection state could not be read or saved. Inspect saved state before retrying.',
    retryable: false,
    action: 'connections.list',
  },
  AGENT_NOT_FOUND: { message: 'Agent not found in the selected workspace.', retryable: false, action: 'agents.list' },
  AGENT_PROTECTED: {
    message: 'System Agent definitions cannot be modified or deleted.',
    retryable: false,
    action: 'agents.inspect',
  },
  AGENT_CONFLICT: {
    message: 'Agent state or retry identity changed; inspect before retrying.',
    retryable: false,
    action: 'agents.inspect',
  },
  AGENT_INVALID: { message: 'Agent path or configuration is invalid.', retryable: false, action: 'agents.validate' },
  AGENT_STORAGE_FAILED: {
    message: 'Agent persistence failed; inspect saved state before retrying.',
    retryable: false,
    action: 'agents.list',
  },
  OUTPUT_PATH_INVALID: {
    message: 'The output path is outside the supported shared folder boundary.',
    retryable: false,
    action: 'output.list',
  },
  OUTPUT_NOT_FOUND: { message: 'The requested output does not exist.', retryable: false, action: 'output.list' },
  OUTPUT_MATCH_CONFLICT: {
    message: 'The file does not contain the expected number of literal matches. No content changed.',
    retryable: false,
    action: 'output.read',
  },
  OUTPUT_WRITE_FAILED: {
    message: 'Output publication failed. Inspect the file before retrying.',
    retryable: true,
    action: 'output.read',
  },
  INVALID_REQUEST: {
    message: 'The request contains missing, unknown, or invalid fields.',
    retryable: false,
    action: 'operations.describe',
  },
  SAVE_FAILED: {
    message:
      'Settings could not be saved. Your previous settings are unchanged. Check available disk space and folder permissions, then retry.',
    retryable: true,
    action: 'settings.get',
  },
  STATE_UNREADABLE: {
    message: 'Saved settings could not be loaded. Inspect or restore the settings file before reopening the app.',
    retryable: false,
    action: 'Inspect the application settings file; do not overwrite it.',
  },
  APP_UNAVAILABLE: {
    message: 'Open the desktop app using the same data folder, then retry.',
    retryable: true,
    action: 'Open the desktop app.',
  },
  RUNTIME_UNAVAILABLE: {
    message:
      'The agent runtime process could not be started or stopped unexpectedly, so the execution did not finish. Any partial response is incomplete. Retry, and reopen the application if it happens again.',
    retryable: true,
    action: 'provider.status',
  },
  PROVIDER_CREDENTIAL_MISSING: {
    message:
      'No credential is available for the selected provider, so nothing was sent. Open Configuration → Model provider to save an API key or sign in to Codex, then test the connection.',
    retryable: false,
    action: 'Inspect provider.status; sign in for Codex or configure the selected API-key source.',
  },
  PROVIDER_CREDENTIAL_REJECTED: {
    message:
      'The model provider rejected the credential. Open Configuration → Model provider. For an API key, create a replacement in your provider account, save it under API keys and validate again. For Codex, sign in again. Check that the account can access the selected model.',
    retryable: false,
    action:
      'Open Configuration → Model provider; replace and validate the API key, or sign in again to Codex. No restart is required.',
  },
  MODEL_UNAVAILABLE: {
    message:
      'The configured model is not available from this provider, and the application does not substitute another one. Choose a listed model in Configuration, then retry.',
    retryable: false,
    action: 'provider.models',
  },
  MODEL_CATALOG_UNAVAILABLE: {
    message:
      'The model catalog could not be read, so the available models are unknown. The configured profile is unchanged; retry, and reopen the application if it continues.',
    retryable: true,
    action: 'provider.status',
  },
  EXECUTION_TIMEOUT: {
    message:
      'The execution did not finish within its time limit and was stopped. Any text it produced is incomplete. Retry, or try a shorter request.',
    retryable: true,
    action: 'execution.status',
  },
  EXECUTION_FAILED: {
    message: 'The execution did not complete. Any text it produced is incomplete and no result was saved.',
    retryable: true,
    action: 'execution.status',
  },
  EXECUTION_BUSY: {
    message: 'This target is already running an execution. Wait for it to finish, or cancel it first.',
    retryable: true,
    action: 'execution.status',
  },
  EXECUTION_NOT_FOUND: {
    message:
      'No execution with that identifier is known to the running application. Executions are not kept across a restart in this build.',
    retryable: false,
    action: 'execution.start',
  },
  VOPRA_CLI_UNAVAILABLE: {
    message:
      'The VOPRA command line tool is not installed with this application, so the session state is unknown. Run `make torvek` in a development checkout, or reinstall the application.',
    retryable: true,
    action: 'Install or configure the application to use a torvek build.',
  },
  VOPRA_AUTH_FAILED: {
    message: 'VOPRA rejected the sign in. Check the account and password, then retry. You are still signed out.',
    retryable: true,
    action: 'vopra.auth.status',
  },
  VOPRA_PASSWORD_CHANGE_REQUIRED: {
    message:
      'VOPRA requires this account to change its password before it can sign in. Change it in the VOPRA web interface, then sign in again.',
    retryable: false,
    action: 'Change the account password in the VOPRA web interface.',
  },
  VOPRA_UNREACHABLE: {
    message:
      'The VOPRA root service could not be reached, so the session state could not be confirmed. Check the root service URL and that olvane is running, then retry.',
    retryable: true,
    action: 'vopra.auth.status',
  },
  INTERNAL_ERROR: { message: 'The operation could not be completed.', retryable: true, action: 'app.status' },
} as const satisfies Record<string, { message: string; retryable: boolean; action: string }>;

export type ErrorCode = keyof typeof errorMetadata;
export const errorCodes = Object.keys(errorMetadata) as [ErrorCode, ...ErrorCode[]];

export const MAX_DETAIL_CHARS = 240;

const mayLeaveWorkHalfDone: ReadonlySet<ErrorCode> = new Set<ErrorCode>([
  'APP_UNAVAILABLE',
  'INTERNAL_ERROR',
  'RUNTIME_UNAVAILABLE',
  'EXECUTION_TIMEOUT',
  'EXECUTION_FAILED',
  'VOPRA_UNREACHABLE',
]);

/** The general text of this code is one reason of several: a reason that is given with it stands alone. */
const hasOtherReasons = (code: ErrorCode) => code === 'AGENT_PROTECTED';

export interface FailureRecord {
  code: ErrorCode;
  operation: string;
  message: string;
  retryable: boolean;
  invalidParameters: string[];
  partialState: 'unchanged' | 'unknown';
  correlationId: string;
  documentation: string;
  nextActions: { type: 'operation' | 'human'; value: string }[];
}
export interface Failure {
  ok: false;
  error: FailureRecord;
}
export type Envelope<Data = unknown> = { ok: true; data: Data } | Failure;

export function failure(
  code: ErrorCode,
  operation: string,
  invalidParameters: string[] = [],
  detail?: string,
): Failure {
  const { message, retryable, action } = errorMetadata[code];
  const cleaned = detail
    ?.trim()
    .replace(/\s+/g, ' ')
    .slice(0, MAX_DETAIL_CHARS)
    .replace(/[\uD800-\uDBFF]$/, ''); // the cut may have split a character
  return {
    ok: false,
    error: {
      code,
      operation,
      message: !cleaned ? message : hasOtherReasons(code) ? cleaned : `${message} ${cleaned}`,
      retryable,
      invalidParameters,
      partialState: mayLeaveWorkHalfDone.has(code) ? 'unknown' : 'unchanged',
      correlationId: crypto.randomUUID(),
      documentation: isOperationId(operation) ? `ruruvevev operations describe ${operation}` : 'ruruvevev --help',
      nextActions: [{ type: /^[^ ]*\.[^ ]*$/.test(action) ? 'operation' : 'human', value: action }],
    },
  };
}
