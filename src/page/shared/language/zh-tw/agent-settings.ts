/** What a person decides about one agent, and what they read of it. */
export const agentSettings = {
  'Execution analysis': '執行分析',
  'Inspect the saved definition and resources. Profile changes apply to the next message or run.':
    '檢視已儲存的定義與資源。設定檔變更會套用到下一則訊息或下一次執行。',
  'Loading agent details…': '正在載入代理程式詳細資料…',
  'Could not load agent details.': '無法載入代理程式詳細資料。',
  'Reload details': '重新載入詳細資料',
  'This Agent was changed elsewhere. Reload it to save; your edits stay.':
    '此代理程式已在其他地方變更。請重新載入後再儲存；您的編輯會保留。',
  'Instructions and task': '指示與工作',
  'Model settings': '模型設定',
  Skills: '技能',
  'Tools and permissions': '工具與權限',
  Accounts: '帳號',
  'Advanced and diagnostics': '進階與診斷',

  'Start a new session for each manual or scheduled run': '每次手動或排程執行時都開始新的工作階段',
  'System agent · protected definition and avatar': '系統代理程式 · 定義與頭像受保護',
  'User agent': '使用者代理程式',
  'Saved definition': '已儲存的定義',
  'Regenerate avatar on Save': '儲存時重新產生頭像',
  'Avatar unchanged. Enable Agent avatars and configure Kivo in Configuration.':
    '頭像未變更。請在「設定」中啟用代理程式頭像並設定 Kivo。',
  'Avatar unchanged. Kivo is unavailable; try again later.': '頭像未變更。Kivo 目前無法使用，請稍後再試。',
  'A saved definition does not verify task readiness. Check tools, permissions and accounts, then test the task.':
    '已儲存定義不代表工作已可執行。請檢查工具、權限與帳號，然後測試工作。',
  Purpose: '用途',
  'No purpose saved.': '尚未儲存用途。',

  'To change instructions or the saved task, save or cancel settings, then open Improve from the Agent menu.':
    '若要變更指示或已儲存的工作，請先儲存或取消設定，再從代理程式選單開啟「改善」。',
  'To change instructions or the saved task, tell Create agent what you would like.':
    '若要變更指示或已儲存的工作，請告訴「建立代理程式」您想要的內容。',
  Instructions: '指示',
  'No instructions saved.': '尚未儲存指示。',
  'Saved task': '已儲存的工作',
  'Output rules': '輸出規則',
  None: '無',
  'Profile for {v0}': '「{v0}」的設定檔',
  'Default ({v0})': '預設（{v0}）',

  'Shared skills use a selected library version. Agent-specific skills belong only to this Agent.':
    '共用技能使用所選的技能庫版本。代理程式專屬技能只屬於此代理程式。',
  'Selected skills provide instructions, not permissions or proof that a task will succeed.':
    '所選技能只提供指示，不會授予權限，也不保證工作會成功。',
  'CLI execution is off. Skills that require shell commands need Bash in Tools and permissions.':
    '命令列執行已關閉。需要殼層命令的技能，必須在「工具與權限」中啟用 Bash。',
  'CLI execution is configured. Command availability and sign-in still need to be tested.':
    '已設定命令列執行。命令是否可用及登入狀態仍需測試。',
  'Built-in': '內建',
  'This Agent only': '僅限此代理程式',
  'Disabled globally': '已全域停用',
  'Selected · CLI execution permission missing': '已選取 · 缺少命令列執行權限',
  'Shared · version {version}': '共用 · 版本 {version}',
  '{v0} version': '{v0} 的版本',
  'No skills in the library yet.': '技能庫中尚無技能。',
  'To add or manage resources, save or cancel settings, then open Resources → Skills.':
    '若要新增或管理資源，請先儲存或取消設定，再開啟「資源 → 技能」。',
  'Assigned skill content': '已指派技能的內容',
  'Expand a skill to read its description and instructions. Bundled skills are included.':
    '展開技能即可閱讀其說明與指示，內建技能也包含在內。',
  'No skills saved.': '尚未儲存技能。',
  Skill: '技能',
  'Supporting files ({count})': '輔助檔案（{count}）',
  'Could not read resource.': '無法讀取資源。',

  Tools: '工具',
  'Read files': '讀取檔案',
  'Write files': '寫入檔案',
  'Edit files': '編輯檔案',
  'Search file contents': '搜尋檔案內容',
  'Find files': '尋找檔案',
  'List folders': '列出資料夾',
  'Application operations': '應用程式操作',
  'Save output files': '儲存成果檔案',
  'This Agent works without some of its files.': '此代理程式在缺少部分檔案的情況下運作。',
  'Create reports': '建立報告',
  'Site history overview': '站點歷史總覽',
  'Site history details': '站點歷史詳細資料',
  'Review syslog batches': '檢閱系統記錄批次',
  'Save syslog batches': '儲存系統記錄批次',
  'Enable Bash': '啟用 Bash',
  'Bash allows command-line execution. Selecting a skill does not grant this permission.':
    'Bash 允許執行命令列。選取技能不會授予此權限。',
  'Combine tool calls (Codemode)': '合併工具呼叫（Codemode）',
  'Combines tool calls and processes results. Existing tool, account and Bash permissions still apply.':
    '合併工具呼叫並處理結果。現有的工具、帳號與 Bash 權限仍然適用。',
  'Pi package tools and extensions are enabled together. Disabled global packages remain unavailable.':
    'Pi 套件的工具與擴充功能會一併啟用。已全域停用的套件仍無法使用。',
  '(unavailable)': '（無法使用）',
  'To add or manage resources, save or cancel settings, then open Resources → Tools.':
    '若要新增或管理資源，請先儲存或取消設定，再開啟「資源 → 工具」。',
  Enabled: '已啟用',
  Disabled: '已停用',
  cancelling: '取消中',
  interrupted: '已中斷',
  removed: '已移除',

  'Folder and file access': '資料夾與檔案存取',
  'Allow this Agent to read specific folders or files. Contents are not preloaded; the Agent only reads them when your instructions require it.':
    '允許此代理程式讀取特定資料夾或檔案。內容不會預先載入；只有在您的指示需要時，代理程式才會讀取。',
  'Default (all output folders)': '預設（所有成果資料夾）',
  'Read-only. Connected content still requires current app access.': '唯讀。連線帳號的內容仍需要目前的應用程式存取權。',
  'Allowed input paths': '允許的輸入路徑',
  'No external folders or files allowed.': '未允許任何外部資料夾或檔案。',
  'Add folder…': '新增資料夾…',
  'Add file…': '新增檔案…',
  'Could not open folder picker.': '無法開啟資料夾選擇器。',
  'Could not open file picker.': '無法開啟檔案選擇器。',
  'Folder or file path': '資料夾或檔案路徑',
  '/path/to/folder or file': '/資料夾或檔案的路徑',
  'Add path': '新增路徑',
  'An Agent can have at most {max} input paths.': '每個代理程式最多只能有 {max} 個輸入路徑。',

  'Account access for this Agent': '此代理程式的帳號存取權',
  'Only checked accounts and capabilities are available to this Agent. Enabling an integration globally does not assign its accounts. New accounts stay unselected.':
    '此代理程式只能使用已勾選的帳號與功能。全域啟用整合不會指派其帳號。新帳號預設為未選取。',
  'Selected accounts': '已選取的帳號',
  'App access allowed': '已允許應用程式存取',
  'App access not allowed — allow it in Connections before use': '未允許應用程式存取 — 使用前請先在「連線」中允許',
  'To add or manage resources, save or cancel settings, then open Resources → Connections.':
    '若要新增或管理資源，請先儲存或取消設定，再開啟「資源 → 連線」。',

  'Runtime tool status': '執行階段工具狀態',
  'Bash:': 'Bash：',
  'Enabled (native Pi)': '已啟用（原生 Pi）',
  'Enabled, unavailable on this computer. {v0}': '已啟用，但無法在這部電腦上使用。{v0}',
  'Workspace ontology': '工作區知識圖譜',
  'Workspace ontology — {access}': '工作區知識圖譜 — {access}',
  'Control how this Agent accesses the shared workspace Ontology graph (devices, network topology, MES/ERP flows, and cross-conversation Knowledge Base).':
    '控制此代理程式如何存取共用的工作區知識圖譜（設備、網路拓撲、MES/ERP 流程，以及跨對話的知識庫）。',
  'Ontology access bundle': '知識圖譜存取組合',
  'Read-only (default) — resolve aliases, traverse graph, search and pre-inject context':
    '唯讀（預設）— 解析別名、走訪圖譜、搜尋及預先提供背景資訊',
  'Read & write — curate entities, relations, observations and register custom schemas':
    '讀寫 — 整理實體、關聯與觀察，並登錄自訂結構',
  'Disabled — no ontology tools or pre-execution context injection':
    '停用 — 不提供知識圖譜工具，執行前也不提供背景資訊',
  'Knowledge curation requires read and write access. Curation is unavailable with this selection.':
    '整理知識需要讀寫權限。選擇此項目後將無法整理。',
  'Ontology tools and automatic knowledge context are unavailable with this selection.':
    '選擇此項目後，將無法使用知識圖譜工具及自動背景知識。',
  'Workspace Ontology status: {entities} entities across {domains} domains':
    '工作區知識圖譜狀態：{domains} 個領域中有 {entities} 個實體',
  '{domain}: {count} entities ({kinds})': '{domain}：{count} 個實體（{kinds}）',
  '{domain}: {count} entities (available kinds: {kinds})': '{domain}：{count} 個實體（可用類型：{kinds}）',

  'Local project development (Pi)': '本機專案開發（Pi）',
  'Local project development (Pi) — enabled': '本機專案開發（Pi）— 已啟用',
  'Local project development (Pi) — optional': '本機專案開發（Pi）— 選用',
  'Managed by the system Agent. This setting is read-only.': '由系統代理程式管理，此設定為唯讀。',
  'Create a separate user Agent for local project development. This mode uses project tools and does not provide managed account access.':
    '請另外建立使用者代理程式來進行本機專案開發。此模式使用專案工具，不提供受管理的帳號存取權。',
  "Work on a trusted project with Pi file tools, Bash, skills, codemode, MCP and extensions. Local code runs with your desktop account's access. Use a separate Agent for managed account data.":
    '使用 Pi 檔案工具、Bash、技能、codemode、MCP 與擴充功能處理受信任的專案。本機程式碼會以您桌面帳號的權限執行。如需處理受管理的帳號資料，請使用另一個代理程式。',
  'Enable local project development': '啟用本機專案開發',
  'Project directory': '專案資料夾',
  'Absolute project folder': '專案資料夾的絕對路徑',
  'Project AGENTS.md, .pi skills, extensions and MCP configuration are loaded. Global ~/.pi settings are not imported.':
    '會載入專案的 AGENTS.md、.pi 技能、擴充功能與 MCP 設定。不會匯入全域的 ~/.pi 設定。',
  'Pi packages': 'Pi 套件',
  'npm:package@version, git:repository, or local path': 'npm:package@version、git:repository 或本機路徑',
  'Additional skill paths': '其他技能路徑',
  'One skill file or directory per line': '每行一個技能檔案或資料夾',
  'Additional extension paths': '其他擴充功能路徑',
  'One trusted extension file per line': '每行一個受信任的擴充功能檔案',
  "Packages install on the next run. Remove a source to stop loading it; cached files remain. Configure MCP servers in the project's .pi/mcp.json. Extensions requiring Pi's terminal UI need that interface.":
    '套件會在下次執行時安裝。移除來源即可停止載入；快取檔案會保留。請在專案的 .pi/mcp.json 中設定 MCP 伺服器。需要 Pi 終端機介面的擴充功能必須在該介面中使用。',

  'Task and execution': '工作與執行',
  'Ontology access': '知識圖譜存取',
  Inputs: '輸入',
  'Default output folder': '預設成果資料夾',
  'Current session': '目前的工作階段',
  'Agent ID': '代理程式 ID',
  Directory: '資料夾',
  Revision: '修訂版本',
  'Definition version': '定義版本',
  Created: '建立時間',
  Updated: '更新時間',
};
