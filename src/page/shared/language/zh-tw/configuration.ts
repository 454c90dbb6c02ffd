/** The settings dialogs and the cards of the configuration. */
export const configuration = {
  'Changes apply after Save.': '變更會在儲存後套用。',
  'Settings saved. Retry Save to finish the remaining action, or Cancel to close.':
    '設定已儲存。請再按一次「儲存」以完成剩餘動作，或按「取消」關閉。',
  'Settings categories': '設定類別',
  'The selected model is not available.': '所選模型無法使用。',
  'Preference changes use Save. API key and Pi runtime actions have their own buttons.':
    '偏好設定的變更需按「儲存」。API 金鑰與 Pi 執行環境的動作有各自的按鈕。',
  General: '一般',
  Execution: '執行',
  Advanced: '進階',

  'Settings are saved on this computer.': '設定儲存在這部電腦上。',
  'Workspace name': '工作區名稱',
  'Shown in the application header.': '顯示在應用程式的標題列。',
  'Workspace folder': '工作區資料夾',
  'Default application data folder': '預設的應用程式資料夾',
  'Begin a new workspace in this folder': '在此資料夾中建立新的工作區',
  'Nobody can work there at the moment. If its disk is away, connect that instead.':
    '目前無法在其中工作。如果是磁碟未連接，請改為連接該磁碟。',
  'Enter an absolute folder path. Leave blank to use the application data folder. Changing workspace starts a fresh agent session on the next turn; existing files stay where they are.':
    '請輸入資料夾的絕對路徑。留空則使用應用程式資料夾。變更工作區後，下一輪會開始新的代理程式工作階段；現有檔案會留在原處。',
  'Output folder': '成果資料夾',
  'output/ inside the workspace': '工作區內的 output/',
  'Shared by all agents. Leave blank to use output/ inside the workspace, or enter an absolute path to a folder inside it. Tool paths are relative to this output folder. Changes apply to the next execution; existing files stay where they are.':
    '由所有代理程式共用。留空則使用工作區內的 output/，或輸入工作區內資料夾的絕對路徑。工具路徑以此成果資料夾為準。變更會套用到下一次執行；現有檔案會留在原處。',

  'Background and notifications': '背景執行與通知',
  'Work continues while hidden. Computer sleep still pauses execution.': '隱藏時工作會繼續進行。電腦睡眠仍會暫停執行。',
  'Keep running when the window closes': '關閉視窗時繼續執行',
  'Lock when hidden (requires a password)': '隱藏時鎖定（需要密碼）',
  'Notify when background work completes': '背景工作完成時通知',
  'Notify when work fails': '工作失敗時通知',
  'Hide after inactivity (minutes; 0 disables)': '閒置後隱藏（分鐘；0 表示停用）',
  'Hide after inactivity: enter a whole number of minutes from 0 to 1,440.':
    '閒置後隱藏：請輸入 0 到 1,440 之間的整數分鐘。',
  'Only your activity in {brand} resets the timer. Drafts are preserved.':
    '只有您在 {brand} 中的操作會重設計時。草稿會保留。',
  'Manage the application password from the menu bar or tray: Password settings.':
    '請從選單列或系統匣管理應用程式密碼：「密碼設定」。',
  'An application password does not lock your computer or encrypt local files. Use the OS screen lock to protect the computer.':
    '應用程式密碼不會鎖定電腦，也不會加密本機檔案。如需保護電腦，請使用作業系統的螢幕鎖定。',
  'On macOS, click the menu bar icon to return; right-click for actions. If the icon is hidden, open {brand} from the Dock. A crowded menu bar or camera notch can hide icons; make space, then Command-drag the icon to a visible position.':
    '在 macOS 上，按一下選單列圖示即可返回；按右鍵可查看動作。若圖示被隱藏，請從 Dock 開啟 {brand}。選單列過於擁擠或相機瀏海可能會遮住圖示；請騰出空間，然後按住 Command 鍵將圖示拖曳到可見位置。',
  'Tray unavailable. Normal window minimization is used.': '系統匣無法使用。將改用一般的視窗最小化。',
  'Send test notification': '傳送測試通知',
  'Notification status: {status}. Check system notification permissions and Focus if nothing appears.':
    '通知狀態：{status}。若未出現通知，請檢查系統的通知權限與專注模式。',

  'Execution time limit': '執行時間上限',
  'Unlimited by default. Changes apply to the next Run or message. You can stop an execution at any time.':
    '預設為無限制。變更會套用到下一次執行或訊息。您可以隨時停止執行。',
  'Unlimited execution time': '不限制執行時間',
  'Time limit (seconds)': '時間上限（秒）',
  'Enable output quality diagnostics': '啟用成果品質診斷',
  'Inspect generated presentations, Word documents, interactive reports, and files for layout crowding or structure issues so Agents can self-polish once.':
    '檢查產生的簡報、Word 文件、互動式報告與檔案是否有版面擁擠或結構問題，讓代理程式可自行修飾一次。',

  'Prompt caching': '提示詞快取',
  'Reuse unchanged instructions and conversation context when your provider supports it.':
    '在供應商支援時，重複使用未變更的指示與對話內容。',
  'Prompt cache retention': '提示詞快取保留時間',
  'Standard (recommended)': '標準（建議）',
  'Longer, where supported': '較長（若支援）',
  'Disable client cache hints': '停用用戶端快取提示',
  'Providers choose the actual lifetime. Disabling hints does not guarantee that the provider disables automatic caching. Codex does not expose a longer-retention control through Pi.':
    '實際保留時間由供應商決定。停用提示並不保證供應商會停用自動快取。Codex 未透過 Pi 提供較長保留時間的控制。',
  'Cache warming': '快取保溫',
  'Off — no extra refresh requests': '關閉 — 不傳送額外的更新要求',
  'During active runs': '執行期間',
  'During runs and between follow-ups': '執行期間與後續訊息之間',
  'Warming sends additional provider requests and uses tokens or subscription allowance. It runs only when Pi knows the cache lifetime and estimates enough savings. Off leaves ordinary prompt caching enabled. Disabling cache hints also stops warming.':
    '保溫會傳送額外的供應商要求，並使用權杖或訂閱用量。只有在 Pi 得知快取保留時間並估計可節省足夠費用時才會進行。關閉後，一般的提示詞快取仍會啟用。停用快取提示也會停止保溫。',
  'Between-run warming can continue while the app stays open, for up to 30 minutes after the last real request. Choose it for frequent follow-ups with large, repeated context; avoid it for infrequent reports.':
    '應用程式開啟期間，執行之間的保溫最多可在最後一次實際要求後持續 30 分鐘。適合內容龐大且重複的頻繁後續訊息；不適合偶爾產生的報告。',
  'Include cache decisions in execution diagnostics': '在執行診斷中包含快取決策',
  'Ask {brand} cache status': 'Ask {brand} 快取狀態',
  'Loading cache status…': '正在載入快取狀態…',
  "No observed session yet. Send Ask {brand} a message to inspect its provider's actual warming status.":
    '尚未觀察到工作階段。請傳送訊息給 Ask {brand}，以查看其供應商的實際保溫狀態。',
  'Effective retention: {retention}; warming: {warming}.': '實際保留時間：{retention}；保溫：{warming}。',
  'Known warming lifetime: {lifetime}.': '已知的快取保留時間：{lifetime}。',
  '{v0} seconds': '{v0} 秒',
  Unavailable: '無法取得',
  'Next refresh decision: {time}': '下次更新決策：{time}',
  'Last observation: {time}. Cache-read/write tokens and warming usage appear in execution analysis.':
    '上次觀察：{time}。快取讀寫權杖與保溫用量會顯示在執行分析中。',
  'API price estimates do not measure Codex subscription savings.': 'API 價格估算不會衡量 Codex 訂閱節省的費用。',

  'Choose which tasks can use Kivo.': '選擇哪些任務可以使用 Kivo。',
  'Key detected': '已偵測到金鑰',
  'Key not configured': '尚未設定金鑰',
  'Key status unavailable': '無法取得金鑰狀態',
  Set: '請將',
  'in the environment used to launch the application, then restart the application. The key is never displayed or saved in workspace settings.':
    '設定於啟動應用程式所用的環境中，然後重新啟動應用程式。金鑰絕不會顯示或儲存在工作區設定中。',
  'Agent avatars': '代理程式頭像',
  'Send the agent’s name, purpose and saved task to Kivo to choose a catalog icon.':
    '將代理程式的名稱、用途與已儲存的任務傳送給 Kivo，以選擇圖示。',
  'Prompt categories': '提問類別',
  'Send the prompt example and category names to Kivo to suggest a category.':
    '將 Prompt 範例與類別名稱傳送給 Kivo，以建議類別。',
  'Specialist routing': '專責代理程式分派',
  'Send the request and concise context to Kivo to select an agent. When disabled or unavailable, the assistant uses its language model.':
    '將要求與精簡內容傳送給 Kivo，以選擇代理程式。停用或無法使用時，助理會使用其語言模型。',
  'Ontology matching': 'Ontology 比對',
  'Send the request and candidate entity details to Kivo to find a relevant workspace ontology entity.':
    '將要求與候選實體的詳細資料傳送給 Kivo，以尋找相關的工作區 Ontology 實體。',
  'Enabled functions require an API key. Turning them off prevents new Kivo requests for that function.':
    '已啟用的功能需要 API 金鑰。關閉後，該功能不會再傳送新的 Kivo 要求。',

  'Pi execution runtime': 'Pi 執行環境',
  'Update Pi independently of the app. Running Agents keep their current runtime.':
    '可獨立於應用程式更新 Pi。執行中的代理程式會保留目前的執行環境。',
  'Loading Pi runtime…': '正在載入 Pi 執行環境…',
  'Could not read Pi runtime status.': '無法讀取 Pi 執行環境的狀態。',
  'Pi runtime operation failed. Try again.': 'Pi 執行環境操作失敗，請再試一次。',
  'Current version': '目前版本',
  'Bundled version': '內建版本',
  'Next launch': '下次啟動',
  'Latest compatible version': '最新相容版本',
  'Not checked': '尚未檢查',
  'These buttons act immediately and are separate from Save or Cancel. Quit and reopen the app after your Agents finish to apply a runtime change.':
    '這些按鈕會立即生效，與「儲存」或「取消」無關。請在代理程式完成工作後結束並重新開啟應用程式，以套用執行環境的變更。',
  'Agent capability test': '代理程式能力測試',
  'Optional: try an Agent with a selected model profile on disposable sample tasks. Normal conversations never run this test automatically.':
    '選用：以所選的模型設定檔，讓代理程式試做可捨棄的範例工作。一般對話絕不會自動執行此測試。',
  'Review optional test': '檢視選用測試',
  'Evaluation Agent': '受測代理程式',
  'Evaluation profile': '測試用模型設定檔',
  'Sample task': '範例工作',
  'Evaluation task': '測試工作',
  'Change an application setting': '變更應用程式設定',
  'Create a reusable Agent': '建立可重複使用的代理程式',
  'Count and publish fixture events': '統計並發布範例事件',
  'Choose a task representative of this Agent. Real provider requests may incur charges. Your working data and model settings are preserved. Costs unavailable from the runtime are shown as unknown.':
    '請選擇能代表此代理程式的工作。實際向供應商提出的要求可能產生費用。你的工作資料與模型設定會保持不變。執行環境無法提供的費用會顯示為未知。',
  'Preview test': '預覽測試',
  'Latest result': '最新結果',
  Skip: '略過',
  '{v0} trial. Starts only when you choose Run.': '{v0} 次試驗。只有在你選擇執行時才會開始。',
  'Run again with provider usage': '再次執行並使用供應商額度',
  'Run test with provider usage': '執行測試並使用供應商額度',
  trials: '次試驗',
  'Cancel test': '取消測試',
  'passed,': '次通過，',
  'failed,': '次失敗，',
  'blocked/incomplete.': '次受阻或未完成。',
  'seconds. Cost:': '秒。費用：',
  'estimated {v0} {v1}': '估計 {v0} {v1}',
  'Check Pi updates': '檢查 Pi 更新',
  'Install checked version': '安裝檢查到的版本',
  'Restore previous runtime': '還原先前的執行環境',
  'Use bundled runtime': '使用內建執行環境',
  'Pi runtime update in progress…': '正在更新 Pi 執行環境…',
  'Restart required to apply the selected runtime.': '需要重新啟動才能套用所選的執行環境。',
  'Pi is up to date.': 'Pi 已是最新版本。',
  'Saved runtime could not be validated. Using the bundled runtime; restore or reinstall before restarting.':
    '無法驗證已儲存的執行環境，目前使用內建執行環境。請在重新啟動前還原或重新安裝。',
  'Could not check Pi updates.': '無法檢查 Pi 更新。',
  'Installing Pi. Current executions keep their runtime.': '正在安裝 Pi。目前的執行會保留其執行環境。',
  'Runtime selection saved. Quit and reopen the app to apply it.':
    '已儲存執行環境的選擇。請結束並重新開啟應用程式以套用。',
  'Pi is ready. Quit and reopen the app to apply it after your Agents finish.':
    'Pi 已就緒。請在代理程式完成工作後結束並重新開啟應用程式以套用。',
  'Pi installation or validation failed. The previous selection is unchanged. Check network access and retry.':
    'Pi 安裝或驗證失敗，先前的選擇未變更。請檢查網路連線後重試。',
  "The latest Pi release is outside this app's supported range (1.x, at least 1.4.0). Update the app first.":
    '最新的 Pi 版本超出此應用程式支援的範圍（1.x，至少 1.4.0）。請先更新應用程式。',

  'Workspace name is required.': '請輸入工作區名稱。',
  'Enter a valid execution time limit.': '請輸入有效的執行時間上限。',
  'A model is required for each profile.': '每個設定檔都需要選擇模型。',
};
