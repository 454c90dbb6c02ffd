/** Accounts at Google, the session with VOPRA, and connectors of the user's own. */
export const connectedServices = {
  'Service status': '服務狀態',
  Checked: '已檢查',
  Verified: '已驗證',
  'Permission needed': '需要權限',
  'Check again': '請重新檢查',
  'Cannot reach service': '無法連上服務',
  'Check failed': '檢查失敗',
  'Administrator approval needed': '需要管理員核准',
  'Sign in again to restore access.': '請重新登入以恢復存取。',
  'Sign in again and allow this service.': '請重新登入並允許此服務。',
  'Ask your account administrator to approve this service.': '請要求您的帳號管理員核准此服務。',
  'Check services to get a current result.': '請檢查服務以取得目前的結果。',
  'Enable the account and its integration to continue.': '請啟用帳號及其整合以繼續。',

  'Sign-in': '登入',
  'Signed in': '已登入',
  'Application access': '應用程式存取',
  Allowed: '已允許',
  'Allowed services': '允許的服務',
  'No services currently allowed': '目前沒有允許的服務',
  'Google account email unavailable': '無法取得 Google 帳號的電子郵件',
  'No Google account selected': '尚未選擇 Google 帳號',

  'Google Workspace ·': 'Google Workspace ·',
  'This integration is paused. Enable it in Advanced settings on the Connections page.':
    '此整合已暫停。請在「連線」頁面的「進階設定」中啟用。',
  Enable: '啟用',
  'Google sign-in is not configured in this build. Your connection is saved; contact the application administrator to enable sign-in.':
    '此版本未設定 Google 登入。您的連線已儲存；請聯絡應用程式管理員以啟用登入。',
  'Secure credential storage is unavailable on this computer. Sign-in cannot save credentials.':
    '此電腦無法使用安全的憑證儲存空間。登入無法儲存憑證。',
  'Choose the services you want your assistants to use. Google will ask you to sign in and approve read-only access.':
    '請選擇您希望助理使用的服務。Google 會要求您登入並核准唯讀存取權。',
  'Services to authorize (read only)': '要授權的服務（唯讀）',
  'After signing in, allow app access, then assign this account to the Agents that need it.':
    '登入後，請允許應用程式存取，然後將此帳號指派給需要它的代理程式。',
  'Pause temporarily stops access. Disconnect removes this app’s saved sign-in.':
    '「暫停」會暫時停止存取。「中斷連線」會移除此應用程式儲存的登入。',
  'Disconnect this account?': '要中斷此帳號的連線嗎？',
  'Disconnect {label} from this application? Tasks using it will need a new sign-in. This removes local credentials; it does not revoke permissions in your Google account.':
    '要中斷 {label} 與此應用程式的連線嗎？使用它的工作將需要重新登入。這會移除本機憑證，但不會撤銷您 Google 帳號中的權限。',
  'Disconnect this account': '中斷此帳號的連線',
  'Keep connected': '保持連線',
  'Account name': '帳號名稱',
  'Save name': '儲存名稱',
  'Connection details': '連線詳細資料',
  'ID:': 'ID：',
  '· Revision:': '· 修訂版本：',
  'Last sign-in:': '上次登入：',

  'VOPRA connection': 'VOPRA 連線',
  'VOPRA unavailable': '無法使用 VOPRA',
  'Checking the VOPRA session…': '正在檢查 VOPRA 工作階段…',
  'Sign in to VOPRA': '登入 VOPRA',
  'You are not signed in to a VOPRA root service.': '您尚未登入 VOPRA 根服務。',
  'VOPRA session expired': 'VOPRA 工作階段已過期',
  'The session for {account} on {rootUrl} expired on {expiry}. Sign in again.':
    '{account} 在 {rootUrl} 的工作階段已於 {expiry} 過期。請重新登入。',
  'VOPRA root unreachable': '無法連上 VOPRA 根服務',
  'Signed in as {account}, but {rootUrl} cannot be reached. Check that olvane is running.':
    '已登入為 {account}，但無法連上 {rootUrl}。請確認 olvane 正在執行。',
  'Signed in as {account}, but {rootUrl} cannot be reached ({rootDetail}). Check that olvane is running.':
    '已登入為 {account}，但無法連上 {rootUrl}（{rootDetail}）。請確認 olvane 正在執行。',
  'Signed in as {account} on {rootUrl}. Session expires {expiry}.':
    '已在 {rootUrl} 登入為 {account}。工作階段於 {expiry} 到期。',
  'Root service URL': '根服務網址',
  Account: '帳號',
  '{brand} does not store your password. The VOPRA tool keeps the session, encrypted, on this computer.':
    '{brand} 不會儲存您的密碼。VOPRA 工具會將工作階段加密保存在此電腦上。',
  'Sign in': '登入',
  'Signing in…': '正在登入…',

  'Connection settings': '連線設定',
  'Ask your assistant to update these settings. It manages service parameters, data formats and verification with you.':
    '請要求您的助理更新這些設定。它會與您一起管理服務參數、資料格式與驗證。',
  'Advanced definition': '進階定義',
  'Enable reviewed integration': '啟用已檢視的整合',
  'Check service access': '檢查服務存取',
  'Disconnect from app': '中斷與應用程式的連線',
};
