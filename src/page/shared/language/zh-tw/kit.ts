/** Words that every screen uses. */
export const kit = {
  Close: '關閉',
  Cancel: '取消',
  Save: '儲存',
  'Saving…': '儲存中…',
  Retry: '重試',
  s: '',
  'This view could not be shown.': '無法顯示此畫面。',
  'Cannot connect to the desktop application. Please reopen the application.':
    '無法連線至桌面應用程式，請重新開啟應用程式。',
};
