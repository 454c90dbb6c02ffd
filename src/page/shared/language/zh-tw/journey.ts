/** The setup of a connection, from the wish to the confirmed trial. */
export const journey = {
  'System connections': '系統連線',
  'Built-in services with dedicated sign-in and settings.': '內建服務，各有專屬的登入與設定。',
  'CLI, API and reference documentation': 'CLI、API 與參考文件',
  'Custom CLI tools (cli:<executable>), OpenAPI specifications, and technical manuals are managed in Resources → Skills with progressive section and chapter navigation.':
    '自訂 CLI 工具（cli:<executable>）、OpenAPI 規格與技術手冊在「資源 → 技能」中管理，並可逐節、逐章瀏覽。',

  'Connection setup workspace': '連線設定工作區',
  'Loading saved setup…': '正在載入已儲存的設定…',
  'New connection': '新連線',
  'Setup complete': '設定完成',
  'Progress saved': '進度已儲存',
  'Connection setup steps': '連線設定步驟',
  'Describe needs': '說明需求',
  'Review integration': '檢視整合',
  'Sign in & allow': '登入並允許',
  'Test & finish': '測試並完成',
  'Partial support': '部分支援',
  'Could not complete the last action. Review the current status and retry; your input is retained.':
    '無法完成上一個動作。請檢視目前狀態後重試；您輸入的內容已保留。',
  'Error details': '錯誤詳細資料',
  'Continue later leaves this saved setup available. Pause setup marks it paused until you resume.':
    '「稍後繼續」會保留這項已儲存的設定。「暫停設定」會將其標示為已暫停，直到您繼續為止。',
  'Continue later': '稍後繼續',
  'Refresh progress': '重新整理進度',

  'Connection setup assistant': '連線設定助理',
  'The setup assistant is unavailable. Reopen Connections to continue.':
    '設定助理目前無法使用。請重新開啟「連線」以繼續。',
  'Latest setup message': '最新的設定訊息',
  You: '您',
  Assistant: '助理',
  'Reply to setup assistant': '回覆設定助理',
  'Ask or reply here': '在此提問或回覆',
  'Setup reply': '設定回覆',
  'Add requirements or ask for help…': '補充需求或尋求協助…',
  'Send reply': '傳送回覆',
  'Requirements & documentation': '需求與文件',
  'Documentation preparation': '文件準備',
  'Set up model': '設定模型',
  'Setup conversation': '設定對話',
  'Earlier setup messages': '較早的設定訊息',
  'Working on this setup…': '正在處理這項設定…',
  'The assistant is working on another task. You can continue here when it finishes.':
    '助理正在處理其他工作。完成後您即可在此繼續。',
  'Stop current work': '停止目前工作',
  'Continue with updated access': '以更新後的存取權繼續',
  'Access settings changed. Continue in a new conversation for this setup; the previous chat and your unsent drafts are retained.':
    '存取設定已變更。請在新的對話中繼續這項設定；先前的對話與尚未傳送的草稿都會保留。',

  '{v0} connection': '{v0} 連線',
  'Authentication:': '驗證：',
  'Determine from documentation': '依文件判斷',
  'These settings are saved. Import command help or API documentation in Resources → Skills, then select the skill in the setup assistant’s Agent Settings. Do not include secrets.':
    '這些設定已儲存。請在「資源 → 技能」中匯入指令說明或 API 文件，再到設定助理的代理程式設定中選取該技能。請勿包含機密資訊。',
  read: '讀取',
  write: '寫入',
  'Select any reference skills in the setup assistant’s Agent Settings, then continue below. You can refine your requirements in the conversation.':
    '請在設定助理的代理程式設定中選取參考技能，再於下方繼續。您可以在對話中補充需求。',
  'Continue with assistant': '與助理繼續',

  'Setup actions': '設定動作',
  'Setup paused': '設定已暫停',
  'Setup cancelled': '設定已取消',
  'Resume setup': '繼續設定流程',
  'Operations still needed': '仍需要的操作',
  'Some requested capabilities are unavailable. You can test supported operations; the full request remains incomplete.':
    '部分要求的功能無法使用。您可以測試支援的操作；完整的需求尚未完成。',
  'View capability gaps': '檢視缺少的功能',
  'Available for testing': '可供測試',
  'The assistant can check documentation and propose more operations. If an operation cannot be supported, it should explain why and what is needed next.':
    '助理可以查閱文件並提出更多操作。若某項操作無法支援，助理應說明原因以及接下來需要什麼。',
  'Still missing after this attempt. Review the assistant’s reply above for blockers; add the requested information below.':
    '這次嘗試後仍有缺少的操作。請查看助理的回覆以了解阻礙，並在下方補充所需資訊。',
  'Ask assistant to add missing operations': '請助理新增缺少的操作',
  'Assistant working…': '助理處理中…',
  'Review proposed operations': '檢視建議的操作',
  'Accepting these operations will not finish your full request. The missing operations above remain saved. After accepting, you can set up the available operations or ask the assistant to add more.':
    '接受這些操作並不會完成您的完整需求。上方缺少的操作仍會保留。接受後，您可以設定可用的操作，或請助理新增更多操作。',
  'Accept available operations': '接受可用的操作',
  'Accept operations and continue': '接受操作並繼續',
  'Set up available operations': '設定可用的操作',
  'Connect your account': '連接您的帳號',
  'Continue with sign-in, app access and a trial of these operations. All requirements stay saved; the full request remains incomplete until the missing operations are supported and verified.':
    '請繼續登入、允許應用程式存取，並試用這些操作。所有需求都會保留；在缺少的操作獲得支援並通過驗證之前，完整的需求仍未完成。',
  'Choose an account': '選擇帳號',
  'Setup account': '設定用的帳號',

  'Setup account controls': '設定帳號控制項',
  'Sign in and allow access': '登入並允許存取',
  'Account and access': '帳號與存取權',
  'Sign-in needed': '需要登入',
  'App access needed': '需要允許應用程式存取',
  'Sign-in and app access controls': '登入與應用程式存取控制項',
  'Complete GitHub CLI sign-in outside chat, then check it here.': '請在對話以外完成 GitHub CLI 登入，再於此處檢查。',
  'Prepare task verification': '準備工作驗證',
  'Allow the setup assistant to use this integration for your trial. Other Agents keep their existing connector selections.':
    '允許設定助理在您的試用中使用此整合。其他代理程式會保留現有的連接器選擇。',
  'Enable for setup assistant': '為設定助理啟用',
  'Service checks recorded. Review the remaining steps and verify a task result below.':
    '已記錄服務檢查。請檢視其餘步驟，並在下方驗證工作結果。',

  'Verify connection task': '驗證連線工作',
  'Test and confirm the result': '測試並確認結果',
  'Try the available operations': '試用可用的操作',
  'This trial covers available operations only. Missing requirements remain above; full-task confirmation and completion stay unavailable.':
    '這次試用僅涵蓋可用的操作。缺少的需求仍列於上方；目前無法確認或完成整項工作。',
  'Choose a test target. Testing refreshes service access before reading from this target.':
    '請選擇測試目標。測試會先更新服務存取權，再從此目標讀取。',
  'Testing enables this service for the setup assistant, checks access and runs a bounded read with your model. Other Agents keep their settings. Writes require a separate review.':
    '測試會為設定助理啟用此服務、檢查存取權，並以您的模型執行有限的讀取。其他代理程式會保留其設定。寫入需要另外檢視。',
  'Test target': '測試目標',
  'Repository, resource URL, or a specific read-only task': '儲存庫、資源網址，或特定的唯讀工作',
  'For GitHub, enter owner/repo or a repository URL. To test only the account, enter “Check signed-in account”.':
    '若為 GitHub，請輸入 owner/repo 或儲存庫網址。若只要測試帳號，請輸入「Check signed-in account」。',
  'Review trial results': '檢視試用結果',
  'Test later (not complete)': '稍後測試（尚未完成）',
  'No completed trials are available yet. Run the task here, then review its result.':
    '尚無已完成的試用。請在此執行工作，再檢視其結果。',
  'Completed setup trial': '已完成的設定試用',
  'Show trial result': '顯示試用結果',
  'Inspect full result and files': '檢視完整結果與檔案',
  'Trial result': '試用結果',
  'Resume and recheck the saved setup before testing.': '測試前，請先繼續並重新檢查已儲存的設定。',
  'Resume and recheck': '繼續並重新檢查',
  'Task result confirmed. Setup saved.': '工作結果已確認。設定已儲存。',
  'Finish setup': '完成設定',
  'Verification details': '驗證詳細資料',
  'Connection setup complete': '連線設定已完成',
  'The linked checks and your confirmed task result are current. Other targets still depend on account permissions.':
    '相關檢查與您確認的工作結果皆為最新。其他目標仍取決於帳號權限。',
  'Done — all connections': '完成 — 所有連線',

  'Confirm the task': '確認工作',
  'Find an integration': '尋找整合',
  'Connect and sign in': '連接並登入',
  'Check data access': '檢查資料存取權',
  'Prepare tools': '準備工具',
  'Verify the result': '驗證結果',
  'Save and enable': '儲存並啟用',
  'Task and assistant selected. Review the saved task above.': '已選擇工作與助理。請檢視上方已儲存的工作。',
  'Connector is active. Use its declared tools and verify the task result below.':
    '連接器已啟用。請使用其宣告的工具，並在下方驗證工作結果。',
  'Selected account permissions are available.': '所選帳號的權限可供使用。',
  'Sign in to the selected service and grant the requested capabilities.': '請登入所選服務，並授予要求的功能。',
  'Recent service checks passed. Actual task usefulness is verified in step 6.':
    '近期的服務檢查已通過。工作的實際效用會在步驟 6 驗證。',
  'Run Check service access after starting or resuming this guide. Expired or failed checks cannot complete this step.':
    '開始或繼續此引導後，請執行「檢查服務存取權」。已過期或失敗的檢查無法完成此步驟。',
  'Tools and application access are ready.': '工具與應用程式存取權已就緒。',
  'Application access is approved. Run a fresh service access check before verifying the task.':
    '已核准應用程式存取權。驗證工作前，請重新執行服務存取權檢查。',
  'Allow this connection for the app in the Connect card; all Agents and model profiles share that permission.':
    '請在連線卡片中允許應用程式使用此連線；所有代理程式與模型設定檔共用該權限。',
  'You chose to skip the task trial; usefulness has not been verified.': '您選擇略過工作試用；效用尚未經過驗證。',
  'You confirmed a successful Agent execution after reviewing its result.':
    '您在檢視結果後確認了一次成功的代理程式執行。',
  'Run the task with this Agent, inspect its result, then confirm that execution. You may explicitly skip this trial.':
    '請以此代理程式執行工作、檢查結果，再確認該次執行。您也可以明確略過這次試用。',
  'Setup saved. Future access still checks account and model permissions.':
    '設定已儲存。日後存取仍會檢查帳號與模型權限。',
  'Confirm the setup after the required steps are ready.': '必要步驟就緒後，請確認設定。',
  'Your saved task is preserved above.': '您已儲存的工作保留於上方。',
  'This guide belongs to an assistant in another workspace. Return to that workspace to continue, or cancel this guide and start a new one here.':
    '此引導屬於另一個工作區的助理。請返回該工作區以繼續，或取消此引導並在此重新開始。',
  'The selected assistant is unavailable in this workspace. Return to its workspace if it still exists, or cancel this guide and start a new one with an available assistant.':
    '所選助理在此工作區無法使用。若其工作區仍存在，請返回該處，或取消此引導並以可用的助理重新開始。',
  'The saved account is unavailable. Cancel this guide and start a new one with an available account.':
    '已儲存的帳號無法使用。請取消此引導，並以可用的帳號重新開始。',
};
