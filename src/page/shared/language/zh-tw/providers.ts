/** Connecting models: the first setup, the sign-in and the settings of the providers. */
export const providers = {
  'First model setup': '首次模型設定',
  'Welcome to {brand}': '歡迎使用 {brand}',
  'Let’s connect a language model so you can talk to Ask {brand}.': '讓我們連接語言模型，您就可以與 Ask {brand} 對話。',
  'Startup check: Ask {brand} needs a model connection. You only need to set up one profile to begin.':
    '啟動檢查：Ask {brand} 需要連接模型。只需設定一個設定檔即可開始。',
  '1. Choose how to connect': '1. 選擇連接方式',
  'Use an API key': '使用 API 金鑰',
  'Use a ChatGPT subscription': '使用 ChatGPT 訂閱',
  'Setup provider': '設定用的供應商',
  Provider: '供應商',
  'API key': 'API 金鑰',
  'Create an API key in your {provider} account and paste it here. {provider} bills what you use. The key is encrypted and kept on this computer.':
    '請在您的 {provider} 帳戶中建立 API 金鑰，然後貼到此處。{provider} 會依用量計費。金鑰會加密並儲存在這部電腦上。',
  'An existing key was found. You can use it or enter a replacement.':
    '已找到現有金鑰。您可以直接使用，或輸入新的金鑰。',
  '2. Choose your first model': '2. 選擇第一個模型',
  'This sets the profile used by Ask {brand} and makes it your default. Other profiles can be customized later in Configuration.':
    '這會設定 Ask {brand} 使用的設定檔，並設為預設。其他設定檔稍後可在「應用程式設定」中自訂。',
  Model: '模型',
  'Choose or enter a model ID': '選擇或輸入模型 ID',
  'Refresh models': '重新整理模型',
  'Save connection and model': '儲存連線與模型',
  '3. Test your connection': '3. 測試連線',
  'Send a short test to your selected model. This uses API credit or subscription allowance. Saving settings alone does not verify access.':
    '傳送簡短測試給所選模型。這會使用 API 額度或訂閱用量。僅儲存設定並不會驗證存取權。',
  'Test connection': '測試連線',
  'Testing…': '測試中…',
  'Your model answered successfully. You’re ready for your first conversation.':
    '模型已成功回覆。您可以開始第一次對話了。',
  'Start chatting': '開始對話',
  'Set up later': '稍後設定',

  'Codex subscription': 'Codex 訂閱',
  'Sign in with your ChatGPT account. This connection uses subscription access and does not fall back to an API key.':
    '使用您的 ChatGPT 帳號登入。此連線使用訂閱存取權，不會改用 API 金鑰。',
  'Sign in with ChatGPT': '使用 ChatGPT 登入',
  'Sign in again': '重新登入',
  'Cancel sign-in': '取消登入',
  'Sign out': '登出',
  'Complete sign-in in the browser that opened. If needed, copy this address into your browser:':
    '請在已開啟的瀏覽器中完成登入。如有需要，請將此網址複製到瀏覽器：',
  'Codex sign-in URL': 'Codex 登入網址',
  'Code:': '代碼：',
  'If the browser cannot return here, paste its callback URL or code': '若瀏覽器無法返回此處，請貼上回呼 URL 或代碼',
  'Complete sign-in': '完成登入',
  'Refresh Codex models': '重新整理 Codex 模型',

  'Model provider': '模型供應商',
  'Reading provider state…': '正在讀取供應商狀態…',
  'Ready to run': '可以執行',
  'Not ready': '尚未就緒',
  'Each profile can use its own provider and model. Readiness means {brand} can start a request, not that one has succeeded.':
    '每個設定檔都可以使用各自的供應商與模型。就緒表示 {brand} 可以開始要求，並不表示要求已成功。',
  'API keys': 'API 金鑰',
  'Choose a provider, then paste a new or replacement API key. Saving applies to future requests without restarting.':
    '請選擇供應商，然後貼上新的或替換用的 API 金鑰。儲存後會套用到之後的要求，無須重新啟動。',
  'API key provider': 'API 金鑰供應商',
  'No API key is saved for this provider.': '尚未儲存此供應商的 API 金鑰。',
  'Save API key': '儲存 API 金鑰',
  'API key saved. Validate it to check access to your selected model.':
    'API 金鑰已儲存。請驗證金鑰，以檢查是否可存取所選模型。',
  'Validation model': '驗證用模型',
  'Validation sends a short request and may use API credit. It does not change your model profiles. Save a replacement key before validating it.':
    '驗證會傳送簡短要求，可能會使用 API 額度，但不會變更模型設定檔。替換用的金鑰請先儲存再驗證。',
  'Validate API key': '驗證 API 金鑰',
  'Working…': '處理中…',
  'Validation succeeded. This key and model worked for this request.': '驗證成功。此金鑰與模型可用於這次要求。',
  'Could not load models. Enter a model ID to validate your key.': '無法載入模型。請輸入模型 ID 以驗證金鑰。',
  'The request could not finish. Check the connection and try again.': '要求無法完成。請檢查連線，然後再試一次。',
  'Create or reset the key in your provider account, paste the replacement above, save it, then validate again. Also check the account’s model access.':
    '請在供應商帳戶中建立或重設金鑰，將新金鑰貼到上方並儲存，然後再次驗證。另請檢查帳戶的模型存取權。',
  'API key storage': 'API 金鑰的儲存方式',
  'Saved keys are encrypted with the secure storage of this computer. They count before keys of the environment in which the application was started.':
    '已儲存的金鑰會以這部電腦的安全儲存空間加密，並優先於應用程式啟動環境中的金鑰。',
  'Could not read the API key file. Check access to the application data folder, then save your key again.':
    '無法讀取 API 金鑰檔案。請檢查應用程式資料夾的存取權，然後重新儲存金鑰。',
  'Existing keys could not be read. Restore secure storage and restart.':
    '無法讀取現有金鑰。請還原安全儲存空間，然後重新啟動。',

  'No credential is available for the selected provider, so nothing was sent. Open Configuration → Model provider to save an API key or sign in to Codex, then test the connection.':
    '所選供應商沒有可用的憑證，因此未傳送任何內容。請開啟「設定 → 模型供應商」儲存 API 金鑰或登入 Codex，然後測試連線。',
  'The model provider rejected the credential. Open Configuration → Model provider. For an API key, create a replacement in your provider account, save it under API keys and validate again. For Codex, sign in again. Check that the account can access the selected model.':
    '模型供應商拒絕了憑證。請開啟「設定 → 模型供應商」。若使用 API 金鑰，請在供應商帳戶中建立新的金鑰，儲存在「API 金鑰」下，然後再次驗證。若使用 Codex，請重新登入。請確認帳戶可以存取所選模型。',

  Credentials: '憑證',
  'No supported provider is signed in or has an API key': '沒有已登入或具有 API 金鑰的支援供應商',
  'Last run': '上次執行',
  'Nothing has run yet': '尚未執行過',
  Runtime: '執行環境',
  '{package} {version}, separate process': '{package} {version}，獨立處理程序',
  'Credential sources': '憑證來源',
  'Kivo (optional)': 'Kivo（選用）',
  found: '已找到',
  'not set': '未設定',
  'When set, {brand} sends Agent names, purposes and default tasks, and messages you send to Ask {brand}, to Corvadin to choose Agent icons and suggest Agents.':
    '設定後，{brand} 會將代理程式的名稱、用途與預設任務，以及您傳送給 Ask {brand} 的訊息傳送至 Corvadin，以選擇代理程式圖示並建議代理程式。',
  'Manage API keys in the section above. A key in the .env file of the application data folder counts first, then a saved key, then one of the environment in which the application was started. The Pi runtime keeps the Codex subscription tokens privately for the application.':
    '請在上方區段管理 API 金鑰。應用程式資料夾中 .env 檔案的金鑰最優先，其次是已儲存的金鑰，最後是應用程式啟動環境中的金鑰。Pi 執行環境會為應用程式私下保管 Codex 訂閱權杖。',

  'Model profiles': '模型等級',
  'Three profiles you can point at different providers and models, so a demanding task and a routine one do not have to share one. They start identical, so one is enough to begin. Work that is not given a profile uses the default one.':
    '三個設定檔可分別指定不同的供應商與模型，讓繁重任務與例行任務不必共用。初始內容相同，因此設定一個即可開始。未指定設定檔的工作會使用預設設定檔。',
  '{v0} profile': '{v0} 設定檔',
  max: '最大',
  Default: '預設',
  'Make default': '設為預設',
  'Hard reasoning, long analysis, work you will act on.': '困難推理、長篇分析，以及您將據以行動的工作。',
  'Everyday tasks and conversation.': '日常任務與對話。',
  'Short, cheap, high-volume work.': '簡短、低成本、大量的工作。',
  Thinking: '思考程度',
  'No credential for {v0}. Sign in above for Codex, or configure the provider API key.':
    '沒有 {v0} 的憑證。Codex 請在上方登入，其他供應商請設定 API 金鑰。',
  'Type to search the models this provider offers.': '輸入文字即可搜尋此供應商提供的模型。',
  'This model is not in the provider catalog.': '此模型不在供應商的目錄中。',
  'The model catalog could not be read, so this id cannot be checked here.':
    '無法讀取模型目錄，因此無法在此檢查這個 ID。',
  'Save changes before testing this profile.': '測試此設定檔前，請先儲存變更。',
  'The provider answered in {seconds}s using {model}.': '供應商使用 {model} 在 {seconds} 秒內回覆。',
};
