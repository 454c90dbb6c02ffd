/** The packages that agents share. */
export const plugins = {
  'Pi plugins': 'Pi 外掛程式',
  'Install tools once in Global Resources, then select packages in Agent Settings. New packages are not automatically assigned.':
    '在全域資源中安裝一次工具，再到代理程式設定中選擇套件。新套件不會自動指派。',
  'Install trusted packages only: package scripts and extensions run with your desktop account’s access. npm and Git sources require their command-line tools. Terminal-only plugins need Pi’s terminal interface.':
    '請只安裝可信任的套件：套件的指令碼與擴充功能會以您桌面帳號的權限執行。npm 與 Git 來源需要各自的命令列工具。僅供終端機使用的外掛程式需要 Pi 的終端機介面。',
  'Pi package source': 'Pi 套件來源',
  'npm:package or pi install npm:package': 'npm:package 或 pi install npm:package',
  'Paste a package source or the pi install command from its package page.':
    '貼上套件來源，或套件頁面上的 pi install 命令。',
  'Install plugin': '安裝外掛程式',
  'Loading plugins…': '正在載入外掛程式…',
  'No Pi plugins installed.': '尚未安裝 Pi 外掛程式。',
  'Cancel activation': '取消啟用',
  'Retry installation': '重新安裝',
  'Local paths remain references. Remove stops future loading and keeps cached files. Cancel activation waits for the installer to finish and cannot undo installation scripts. Agent Settings controls which packages can load.':
    '本機路徑仍為參照。移除後不會再載入，但會保留快取檔案。取消啟用會等待安裝程式完成，且無法復原安裝指令碼。代理程式設定決定可載入哪些套件。',
  'Confirm resource change': '確認資源變更',
  Confirm: '確認',
  'Removing…': '正在移除…',
  'This changes availability on the next execution. Saved assignments and versions remain.':
    '這會影響下次執行時的可用性。已儲存的指派與版本會保留。',
  'No Agents': '沒有代理程式',
};
