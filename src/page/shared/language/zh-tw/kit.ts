/** Words that every screen uses. */
export const kit = {
  Close: '關閉',
  Cancel: '取消',
  Save: '儲存',
  'Saving…': '儲存中…',
  Retry: '重試',
  Suggestions: '建議',
  'Loading…': '載入中…',
  More: '更多',
  'Search…': '搜尋…',
  'Search {v0}': '搜尋{v0}',
  'No matches': '沒有相符的項目',
  'Copy code': '複製程式碼',
  'Code copied': '已複製程式碼',
  s: '',
  'This view could not be shown.': '無法顯示此畫面。',
  'Cannot connect to the desktop application. Please reopen the application.':
    '無法連線至桌面應用程式，請重新開啟應用程式。',
};
