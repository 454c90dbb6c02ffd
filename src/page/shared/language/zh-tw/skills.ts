/** The library of skills, their credentials and tests. */
export const skills = {
  'Skill library': '技能庫',
  'Built-in skills': '內建技能',
  'Query site history': '查詢站點歷史記錄',
  'Review saved network history and syslog evidence to investigate changes and incidents.':
    '檢視已儲存的網路歷史記錄與 syslog 證據，以調查變更與事件。',
  'Use VOPRA': '使用 VOPRA',
  'Use torvek to inspect and manage VOPRA network devices. Requires a configured VOPRA connection.':
    '使用 torvek 檢查與管理 VOPRA 網路裝置。需要已設定的 VOPRA 連線。',

  'Add skill': '新增技能',
  'Import skill update': '匯入技能更新',
  'Create skill method': '建立技能的方式',
  '1. From existing folder': '1. 從現有資料夾',
  'Copy and validate a skill folder containing SKILL.md': '複製並驗證含有 SKILL.md 的技能資料夾',
  '2. From CLI': '2. 從 CLI',
  'Custom connection skill from CLI --help + optional credential + low-profile test':
    '依 CLI --help 建立自訂連線技能，可搭配憑證與低階設定檔測試',
  '3. From Document': '3. 從文件',
  'Custom connection skill from manual/doc + optional credential + low-profile test':
    '依手冊或文件建立自訂連線技能，可搭配憑證與低階設定檔測試',
  '4. From API': '4. 從 API',
  'Custom connection skill from OpenAPI/API spec + optional credential + low-profile test':
    '依 OpenAPI／API 規格建立自訂連線技能，可搭配憑證與低階設定檔測試',
  'Skill name (optional)': '技能名稱（選填）',
  'What is this skill for? (simple description — model combines with document)':
    '這項技能的用途是什麼？（簡短說明，模型會與文件結合）',
  'e.g. Access GitHub repos, issues, and PRs (or manage internal switches)':
    '例如：存取 GitHub 儲存庫、議題與 PR（或管理內部交換器）',
  'e.g. Query customer orders and billing REST API': '例如：查詢客戶訂單與帳務 REST API',
  'e.g. Troubleshoot core network router alarms and SOPs': '例如：排除核心網路路由器警報並查閱標準作業程序',
  'Skill URL or folder': '技能網址或資料夾',
  'CLI executable': 'CLI 執行檔',
  'Document file or URL': '文件檔案或網址',
  'OpenAPI / API file or URL': 'OpenAPI／API 檔案或網址',
  'Or paste specification / document content (optional)': '或貼上規格／文件內容（選填）',
  'Paste OpenAPI JSON/YAML, API endpoint documentation, or Markdown reference text…':
    '貼上 OpenAPI JSON/YAML、API 端點文件或 Markdown 參考文字…',
  'The text exceeds the 32,768 bytes of a request. Save it as a file and enter the path of the file above.':
    '文字超過單次要求的上限 32,768 位元組。請將文字存成檔案，並在上方輸入檔案路徑。',
  'Choose skill folder…': '選擇技能資料夾…',
  'Choose document file…': '選擇文件檔案…',
  'Credential (optional — can be left blank)': '憑證（選填，可留空）',
  '+ New / Manage Credential': '＋ 新增／管理憑證',
  'Let user log in when using (CLI / interactive login)': '使用時由使用者登入（CLI／互動式登入）',
  'None (no credential required)': '無（不需要憑證）',
  Create: '建立',
  'Creating…': '正在建立…',
  Testing: '測試',
  'Testing uses the saved skill: {name}': '將測試已儲存的技能：{name}',
  'Create and save a skill first, then select Testing.': '請先建立並儲存技能，再選擇「測試」。',
  'Checking the skill files and saving them to the library…': '正在檢查技能檔案並儲存至技能庫…',
  'Reading the source, organizing reference files, and generating a description with the Low Profile model. This may take a few minutes…':
    '正在讀取來源、整理參考檔案，並以低階設定檔模型產生說明。這可能需要幾分鐘…',
  'Checking login requirements and running the Low Profile model to read the skill and try its instructions. This may run CLI commands or API requests. The saved skill is kept if testing fails.':
    '正在檢查登入需求，並執行低階設定檔模型來閱讀技能及嘗試其指示。過程中可能會執行 CLI 命令或 API 要求。測試失敗時仍會保留已儲存的技能。',
  'Skill saved. Loading the content preview…': '技能已儲存。正在載入內容預覽…',
  'Skill created and saved. Select Testing to try it with the Low Profile model.':
    '技能已建立並儲存。選擇「測試」即可用低階設定檔模型試用。',

  'Skill creation progress': '技能建立進度',
  'Create Skill Workflow': '建立技能流程',
  'Step {step}': '步驟 {step}',
  'Collect & validate source': '收集並驗證來源',
  'Read folder files, traverse CLI --help hierarchy, or parse Document / OpenAPI spec.':
    '讀取資料夾檔案、走訪 CLI --help 階層，或剖析文件／OpenAPI 規格。',
  'Compile progressive structure': '編排漸進式結構',
  'Build SKILL.md overview, section maps (s/*.md), and leaf chapters (c/*.md).':
    '建立 SKILL.md 概覽、章節索引（s/*.md）與各章內容（c/*.md）。',
  'Synthesize skill description': '產生技能說明',
  'Low Profile model combines your purpose with the compiled overview.':
    '低階設定檔模型會將您的用途與編排後的概覽結合。',
  'Bind credential & save version': '綁定憑證並儲存版本',
  'Attach credential policy and commit SHA-256 version to library.': '附加憑證原則，並將 SHA-256 版本存入技能庫。',
  'Skill testing progress': '技能測試進度',
  'Test Skill Workflow (Low Profile)': '測試技能流程（低階設定檔）',
  'Check credential & login readiness': '檢查憑證與登入狀態',
  'Verify bound credential, environment variables, or CLI / OAuth login state.':
    '確認已綁定的憑證、環境變數，或 CLI／OAuth 登入狀態。',
  'Prepare confined sandbox': '準備受限的沙箱',
  'Mount SKILL.md → s/*.md → c/*.md snapshots and Seatbelt sandbox for Low Profile.':
    '為低階設定檔掛載 SKILL.md → s/*.md → c/*.md 快照與 Seatbelt 沙箱。',
  'Progressive document navigation': '逐層瀏覽文件',
  'Low Profile model reads SKILL.md, selects section s/*.md, and inspects c/*.md.':
    '低階設定檔模型閱讀 SKILL.md，選擇章節 s/*.md，再檢視 c/*.md。',
  'Execute verification & record receipt': '執行驗證並記錄結果',
  'Run read-only CLI/API check and save Passed / Login required / Failed receipt.':
    '執行唯讀的 CLI／API 檢查，並儲存「通過」、「需要登入」或「失敗」的結果。',
  'Dismiss workflow status': '關閉流程狀態',
  'Skill test result (Low Profile): {status}': '技能測試結果（低階設定檔）：{status}',
  Passed: '通過',
  'Login required': '需要登入',
  Untested: '未測試',

  'Custom skills': '自訂技能',
  'Search skills': '搜尋技能',
  'Search skills...': '搜尋技能…',
  'Filter by method': '依建立方式篩選',
  'All methods': '所有方式',
  'Filter by status': '依狀態篩選',
  'No matching skills found.': '找不到符合的技能。',
  'Purpose & Credential': '用途與憑證',
  'Status & Test': '狀態與測試',
  'More…': '更多…',
  'Let user log in when using': '使用時由使用者登入',

  'Skill details': '技能詳細資訊',
  files: '個檔案',
  versions: '個版本',
  'Used by': '使用的代理程式',
  'Last test': '上次測試',
  'Inspect content': '檢視內容',
  'Test skill': '測試技能',
  'Import update': '匯入更新',
  'Skill content': '技能內容',
  'Skill file': '技能檔案',
  'Close skill content': '關閉技能內容',

  'Credential Management': '憑證管理',
  'Create reusable credentials for CLI, Document, and API skills. Removing a skill never removes its bound credential.':
    '為 CLI、文件與 API 技能建立可重複使用的憑證。移除技能時絕不會移除其綁定的憑證。',
  'Credential type': '憑證類型',
  '1. Let user log in when using (CLI / Interactive)': '1. 使用時由使用者登入（CLI／互動式）',
  'CLI prompts server/protocol & opens browser (e.g. gh auth login)':
    'CLI 會詢問伺服器與通訊協定並開啟瀏覽器（例如 gh auth login）',
  '2. Account / Password': '2. 帳號／密碼',
  'Username/Account + Password, API Key, or JWT credentials': '使用者名稱／帳號搭配密碼、API 金鑰或 JWT 憑證',
  '3. OAuth (Browser Login)': '3. OAuth（瀏覽器登入）',
  'Login via browser OAuth URL when necessary': '必要時透過瀏覽器的 OAuth 網址登入',
  '4. Credential File': '4. 憑證檔案',
  'Service account JSON, kubeconfig, or key file': '服務帳號 JSON、kubeconfig 或金鑰檔案',
  'Credential label': '憑證名稱',
  'CLI login command (optional)': 'CLI 登入命令（選填）',
  'Account / Username': '帳號／使用者名稱',
  'Password / Secret': '密碼／密鑰',
  'OAuth Login URL': 'OAuth 登入網址',
  'Login when necessary (defer browser login until needed)': '必要時才登入（延後到需要時再開啟瀏覽器登入）',
  'Credential file path': '憑證檔案路徑',
  'Choose credential file…': '選擇憑證檔案…',
  'Saved credentials': '已儲存的憑證',
  'Save credential': '儲存憑證',
  Login: '登入',

  'Remove this skill?': '要移除此技能嗎？',
  'Remove skill': '移除技能',
  'Agents that use it lose it. Its credentials stay.': '使用此技能的代理程式將失去它。其憑證會保留。',
  'No Agent uses it. Its credentials stay.': '沒有代理程式使用此技能。其憑證會保留。',
};
