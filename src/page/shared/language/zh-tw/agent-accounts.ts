/** Which accounts an agent uses, and what stands in its way. */
export const agentAccounts = {
  'Task accounts': '工作帳號',
  'Choose accounts': '選擇帳號',
  'Available connections': '可用的連線',
  'Multiple accounts available': '有多個可用帳號',
  'None available': '沒有可用的帳號',
  'Connections are inherited from this Agent. Choose an account only when a service has multiple available accounts. Account choices stay with this conversation and do not change app permissions.':
    '連線沿用此代理程式的設定。只有在同一服務有多個可用帳號時才需要選擇。您的選擇只適用於此對話，不會變更應用程式權限。',
  'Use Agent defaults': '使用代理程式預設值',
  "Clear all explicit account choices for this conversation and inherit this Agent's available connections. Conversation history and data access restrictions remain.":
    '清除此對話中所有自行選擇的帳號，改為沿用此代理程式可用的連線。對話記錄與資料存取限制維持不變。',
  'A selected account is unavailable. Complete sign-in/app access or change your selection; another account will not be used automatically.':
    '選取的帳號目前無法使用。請完成登入或允許應用程式存取，或變更選擇；系統不會自動改用其他帳號。',
  'Accounts unavailable': '無法取得帳號',

  'Could not check resources.': '無法檢查資源。',
  'Connection accounts need attention': '連線帳號需要處理',
  'Resource issues': '資源問題',
  'Fix resource issues': '修復資源問題',
  'Hide notice': '隱藏通知',
  'Show resource issues': '顯示資源問題',
  "Restore connection access or update this Agent's resources. History is preserved; tasks will not restart automatically.":
    '恢復連線存取權，或更新此代理程式的資源。歷史記錄會保留；工作不會自動重新開始。',
  'Could not load resource settings.': '無法載入資源設定。',
  'No resource issues detected. Live service access is checked when used.':
    '未發現資源問題。實際的服務存取會在使用時檢查。',
  'Fix connection / permissions': '修復連線／權限',
  'Reset file access': '重新設定檔案存取權',
  'Manage connections': '管理連線',
  'Recheck resources': '重新檢查資源',
  'Review enabled resources': '檢視已啟用的資源',
  'This Agent was made for an account of this service. Connect one, then choose it among the enabled resources.':
    '此代理程式需要此服務的帳號。請先連接一個帳號，再從已啟用的資源中選擇它。',
  'Account permissions': '帳號權限',
  'Resource settings': '資源設定',
  'Changes are saved only when you choose Save.': '只有在您選擇「儲存」後才會儲存變更。',
  'Connected accounts': '已連線的帳號',
  'Account approval is shared. This Agent can use only the accounts and capabilities selected in Enabled resources.':
    '帳號的允許由所有代理程式共用。此代理程式只能使用在「已啟用的資源」中選取的帳號與功能。',
  'Manage connection': '管理連線帳號',
  'Select a connection in Enabled resources, or add one in Resources → Connections.':
    '請在「已啟用的資源」中選取連線，或在「資源 → 連線」中新增。',

  'This resource was removed or is unavailable. Review the selected resources. Historical data is preserved.':
    '此資源已移除或無法使用。請檢視所選資源。歷史資料會保留。',
  'This connection is not selected for this Agent. Review enabled resources.':
    '此代理程式未選取這個連線。請檢視已啟用的資源。',
  'This connection or its integration is disabled. Enable it in connection settings.':
    '此連線或其整合已停用。請在連線設定中啟用。',
  'Sign in again to restore this account connection.': '請重新登入，以恢復此帳號的連線。',
  'Review account permissions and allow the required capabilities.': '請檢視帳號權限，並允許所需的功能。',
  'Review account permissions and app access before using this resource.':
    '使用此資源前，請先檢視帳號權限與應用程式存取權。',
  'The service could not be reached. Check connection settings and network access, then test again.':
    '無法連上此服務。請檢查連線設定與網路，然後再次測試。',
  'The last resource check failed. Review connection permissions or connectivity, then test again.':
    '上次資源檢查失敗。請檢視連線權限或網路狀況，然後再次測試。',
  'Agent instructions or resources cannot be loaded. Review selected skills, tools and plugins.':
    '無法載入代理程式的指示或資源。請檢視所選的技能、工具與外掛程式。',
} as const;
