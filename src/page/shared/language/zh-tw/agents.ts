/** The agents that come with the application. What the user calls an agent is shown as it is written. */
export const agents = {
  'Create agent': '建立代理程式',
  'Network Query': '網路查詢',
  'Daily network check': '每日網路巡檢',
  'Knowledge Curator': '知識庫整理員',
  'Knowledge Navigator': '知識庫問答員',
  'Help users inspect and manage application features.': '協助使用者檢視及管理應用程式功能。',
  'Discover configuration contracts, create and refine user-owned agents, and verify their results.':
    '探索設定規格，建立並調整使用者的代理程式，並驗證其結果。',
  'Answer network-history questions from saved device snapshots and syslog evidence, with sources and explicit limits.':
    '根據已儲存的設備快照與系統記錄證據回答網路歷史問題，並附上來源與明確限制。',
  'Inspect network evidence, collect fresh data when the task requires it, and publish daily findings.':
    '檢視網路證據，視任務需要收集新資料，並發布每日發現。',
  'Ingest mails, chats, large files and folders into the workspace ontology with automatic deduplication, temporal SUPERSEDES evolution and dynamic schema extension.':
    '將郵件、對話、大型檔案與資料夾匯入工作區知識圖譜，並自動去除重複、追蹤新舊更替及擴充結構。',
  'Answer questions and surface cross-domain associations using the workspace ontology as the primary source and external web/tools as secondary context.':
    '以工作區知識圖譜為主要來源、外部網路與工具為輔，回答問題並找出跨領域關聯。',
} as const;
