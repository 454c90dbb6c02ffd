/** Mail and database accounts, and the sign-in of connectors of the user's own. */
export const accounts = {
  'Loading account…': '正在載入帳號…',
  'Connection name': '連線名稱',
  Required: '必填',
  '{name} ({required})': '{name}（{required}）',
  Password: '密碼',
  'CA certificate (optional)': 'CA 憑證（選填）',
  'Save connection': '儲存連線',
  'Test read access': '測試讀取存取權',
  'Settings saved. Test connection next.': '設定已儲存。接著請測試連線。',
  'Service status & maintenance': '服務狀態與維護',
  'Pause connection': '暫停連線',
  'Enable connection': '啟用連線',
  Disconnect: '中斷連線',

  'SQL Database': 'SQL 資料庫',
  'Connect PostgreSQL, Microsoft SQL Server or an existing SQLite file for read-only queries.':
    '連接 PostgreSQL、Microsoft SQL Server 或現有的 SQLite 檔案，進行唯讀查詢。',
  'Add database': '新增資料庫',
  'Choose an existing SQLite database file.': '選擇現有的 SQLite 資料庫檔案。',
  'Choose SQLite file': '選擇 SQLite 檔案',
  'SQL Server Authentication: use a dedicated read-only database user. Windows and Entra ID sign-in are not supported yet.':
    'SQL Server 驗證：請使用專用的唯讀資料庫使用者。目前尚不支援 Windows 與 Entra ID 登入。',
  Host: '主機',
  'A hostname or IP address, such as db.example.com or 127.0.0.1. Enter the port separately.':
    '主機名稱或 IP 位址，例如 db.example.com 或 127.0.0.1。連接埠請另外輸入。',
  Port: '連接埠',
  'Default: 1433. Use the configured SQL Server TCP port.': '預設為 1433。請使用 SQL Server 所設定的 TCP 連接埠。',
  'Default: 5432. Use the port provided by your database administrator.':
    '預設為 5432。請使用資料庫管理員提供的連接埠。',
  'The existing database name, not the connection display name.': '現有資料庫的名稱，不是連線的顯示名稱。',
  'A database user with read access to the tables you need.': '對所需資料表具有讀取權限的資料庫使用者。',
  'Leave blank to keep the saved password.': '留白即可保留已儲存的密碼。',
  'Enter the database user password if the server requires one.': '如果伺服器要求，請輸入資料庫使用者的密碼。',
  'Verify certificate and hostname': '驗證憑證與主機名稱',
  'Disabled (local test only)': '停用（僅供本機測試）',
  'Enter only a hostname or IP address. Put the port in the Port field.':
    '請只輸入主機名稱或 IP 位址。連接埠請填入「連接埠」欄位。',
  'Enter a whole number from 1 to 65535.': '請輸入 1 到 65535 的整數。',
  'Complete or correct the highlighted fields.': '請填寫或修正標示的欄位。',
  'Check these fields:': '請檢查這些欄位：',
  'Connection verified. Review application access, then select this connection in Agent Settings.':
    '連線已驗證。請檢視應用程式存取權，再到代理程式設定中選取此連線。',
  'Read test passed. SELECT 1 returned 1.': '讀取測試通過。SELECT 1 傳回 1。',

  'Standard mail': '標準郵件',
  'Read your mail server through IMAP. SMTP sending is optional and separately approved.':
    '透過 IMAP 讀取您的郵件伺服器。SMTP 傳送為選用功能，並需另外核准。',
  'Add mail account': '新增郵件帳號',
  'Email address': '電子郵件地址',
  'IMAP server': 'IMAP 伺服器',
  'IMAP port': 'IMAP 連接埠',
  'IMAP connection security': 'IMAP 連線安全性',
  'IMAP authentication': 'IMAP 驗證方式',
  'IMAP username': 'IMAP 使用者名稱',
  'IMAP password': 'IMAP 密碼',
  'IMAP CA certificate (optional)': 'IMAP CA 憑證（選填）',
  'SMTP server': 'SMTP 伺服器',
  'SMTP port': 'SMTP 連接埠',
  'SMTP connection security': 'SMTP 連線安全性',
  'SMTP authentication': 'SMTP 驗證方式',
  'SMTP username': 'SMTP 使用者名稱',
  'SMTP password': 'SMTP 密碼',
  'SMTP CA certificate (optional)': 'SMTP CA 憑證（選填）',
  'Your mail provider names it in its help. It is often {server}.': '郵件服務商的說明中會列出，通常是 {server}。',
  'Usually 993 with TLS, 143 with STARTTLS.': '使用 TLS 時通常是 993，使用 STARTTLS 時通常是 143。',
  'Usually 587 with STARTTLS, 465 with TLS.': '使用 STARTTLS 時通常是 587，使用 TLS 時通常是 465。',
  'Usually your whole email address.': '通常是完整的電子郵件地址。',
  'Usually the same as for IMAP.': '通常與 IMAP 相同。',
  'If your provider asks for an App Password, create one in the security settings of your mail account.':
    '如果服務商要求 App Password，請在郵件帳號的安全性設定中建立一組。',
  'Leave it empty, unless you were given a certificate for this server.':
    '除非您收到這部伺服器專用的憑證，否則請留白。',
  'No encryption (trusted internal relay only)': '不加密（僅限受信任的內部轉送伺服器）',
  'Account and password': '帳號與密碼',
  'No login (SMTP relay)': '不登入（SMTP 轉送）',
  'Enable optional SMTP sending': '啟用選用的 SMTP 傳送',
  'Passwords are stored encrypted and never sent to the Agent. App Password uses the same login protocol as a regular password. After changing server settings, re-enter passwords. Leave both blank to retain unchanged credentials.':
    '密碼會加密儲存，絕不會傳送給代理程式。App Password 使用的登入協定與一般密碼相同。變更伺服器設定後，請重新輸入密碼。兩者都留白即可保留原有的憑證。',
  'Complete the connection name, email, server, port and username fields.':
    '請填寫連線名稱、電子郵件、伺服器、連接埠與使用者名稱欄位。',
  'Enter the IMAP password. After changing server settings, re-enter both passwords.':
    '請輸入 IMAP 密碼。變更伺服器設定後，請重新輸入兩組密碼。',
  'Enter the SMTP password, or select no-login relay.': '請輸入 SMTP 密碼，或選擇不登入的轉送。',
  'Save settings before testing or sending.': '測試或傳送前請先儲存設定。',
  'Mail connection verified. No email was sent. Review application access, then select the account in Agent Settings.':
    '郵件連線已驗證，未傳送任何郵件。請檢視應用程式存取權，再到代理程式設定中選取此帳號。',
  'SMTP check failed. Verify its host, TLS and authentication settings. IMAP remains available.':
    'SMTP 檢查失敗。請確認其主機、TLS 與驗證設定。IMAP 仍可使用。',
  'IMAP read access verified. No messages were changed.': '已驗證 IMAP 讀取存取權，未變更任何郵件。',
  'Mail operation failed.': '郵件操作失敗。',
  'Disconnected. Re-enter passwords to connect again.': '已中斷連線。若要再次連線，請重新輸入密碼。',

  'Review outgoing mail': '檢視待傳送的郵件',
  'Ask an Agent with mail.send access to prepare a message, then refresh here. Only the latest draft is shown. Drafts expire after 30 minutes or app restart.':
    '請具有 mail.send 存取權的代理程式準備郵件，再到這裡重新整理。僅顯示最新的草稿。草稿會在 30 分鐘後或應用程式重新啟動後失效。',
  'Refresh mail draft': '重新整理郵件草稿',
  'No current mail draft.': '目前沒有郵件草稿。',
  'Submission status': '提交狀態',
  'SMTP acceptance is not proof of delivery. No copy is saved to Sent by this app.':
    'SMTP 接受郵件並不代表已送達。此應用程式不會在寄件備份中儲存副本。',
  'Confirm and send this email': '確認並傳送此郵件',

  'Connection authentication': '連線驗證',
  'Username and password (username:password)': '使用者名稱與密碼（username:password）',
  'Connection credential': '連線憑證',
  'Save credential securely': '安全儲存憑證',
  'Prepare connection': '準備連線',
  'Check sign-in': '檢查登入',
  'Connection prepared.': '連線已準備就緒。',
  'Sign-in verified.': '登入已驗證。',
  'Credential saved securely. Check sign-in next.': '憑證已安全儲存。接著請檢查登入。',
  'Could not verify authentication.': '無法確認驗證。',

  'Proposed changes': '建議的變更',
  'Refresh proposed changes': '重新整理建議的變更',
  'Execute this reviewed change': '執行這項已檢視的變更',
  'The outcome is uncertain. Check the service before making another attempt.':
    '結果尚不確定。請先檢查該服務，再進行下一次嘗試。',
  'Provider receipt:': '服務提供者的回執：',

  'Connect {label}': '連接 {label}',
  'Not now': '暫時不要',
  'The model of this conversation hears nothing of them: data of accounts goes only to a model behind HTTPS. Choose another model for tasks that need an account.':
    '此對話的模型無法取得這些帳號的資料：帳號資料只會傳送給使用 HTTPS 的模型。需要帳號的工作請選擇其他模型。',
  'uses this account': '使用此帳號',
  'Which Agent shall use it?': '要讓哪個代理程式使用？',
  'Open the settings of…': '開啟設定…',
  'Your default model hears nothing of accounts: their data goes only to a model behind HTTPS. Choose another model for the Agents that shall use this account.':
    '您的預設模型無法取得帳號資料：這些資料只會傳送給使用 HTTPS 的模型。請為要使用此帳號的代理程式選擇其他模型。',
  'The server refused the username or the password. Check both, then save and test again.':
    '伺服器拒絕了使用者名稱或密碼。請檢查兩者，儲存後再測試一次。',
  "The server's certificate is not trusted. Check the host, or enter the CA certificate of your administrator.":
    '伺服器的憑證不受信任。請檢查主機，或輸入管理員提供的 CA 憑證。',
  'The server does not offer an encrypted connection here. Check port and TLS.':
    '伺服器在此不提供加密連線。請檢查連接埠與 TLS。',
  'There is no server of this name. Check the host.': '找不到此名稱的伺服器。請檢查主機。',
  'No database server answers there. Check host and port, and whether it is running.':
    '該處沒有資料庫伺服器回應。請檢查主機與連接埠，以及伺服器是否正在執行。',
  'The server has no database of this name. Check the database.': '伺服器上沒有此名稱的資料庫。請檢查資料庫。',
  'This computer cannot keep the password. Unlock its keyring, or install one (on Linux GNOME Keyring or KWallet), and save again.':
    '這部電腦無法保存密碼。請解鎖金鑰圈，或安裝一個（Linux 上為 GNOME Keyring 或 KWallet），然後再儲存一次。',
  'The connection failed. Check host, port, database, username, password and TLS.':
    '連線失敗。請檢查主機、連接埠、資料庫、使用者名稱、密碼與 TLS。',
  'Tests use the saved settings. Save yours first.': '測試會使用已儲存的設定。請先儲存您的變更。',
  'An email to {people} was being sent at {time}, and its server never confirmed it. It may have gone out: look into your Sent folder or ask the recipients before you send it again.':
    '寄給 {people} 的郵件於 {time} 傳送時，伺服器未曾確認。郵件可能已經寄出：再次傳送前，請查看您的寄件備份或詢問收件者。',
  'Nothing is connected yet. You can also simply tell the assistant in Chat which program or web service you want to use: it prepares the connection with you.':
    '目前尚未連接任何服務。您也可以直接在聊天中告訴助理想使用的程式或網路服務，助理會與您一起準備連線。',
};
