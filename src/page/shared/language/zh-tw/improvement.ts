/** How agents get better, and the way back. */
export const improvement = {
  'Describe a problem or let us review recent results. Review the suggestion, apply it, then try it. You can restore the previous version.':
    '描述問題，或讓我們檢視最近的成果。請檢視建議、套用後再試用。您可以還原先前的版本。',
  'Selected answer included as evidence.': '已將所選的回答納入為證據。',
  'Could not finish this review. Your request is preserved. Check your model connection and try again.':
    '無法完成這次檢視。您的要求已保留。請檢查模型連線後再試一次。',
  'Technical details (optional)': '技術細節（選讀）',
  'Version updated. The current version is shown in the history below.': '版本已更新。目前的版本顯示在下方的記錄中。',
  'Could not start. Your request is still here.': '無法開始。您的要求仍在這裡。',
  'Workspace changed. Reopen the Agent in the current workspace.': '工作區已變更。請在目前的工作區重新開啟代理程式。',

  'What would you like to improve?': '您想改善什麼？',
  'Request another improvement': '要求其他改善',
  'How should we find improvements?': '要如何找出可改善之處？',
  'Describe a problem': '描述問題',
  'Review recent results automatically': '自動檢視最近的成果',
  'What should improve?': '應該改善什麼？',
  'For example: the report is too long. Start with three key findings and keep the sources.':
    '例如：報告太長。請以三項重要發現開頭，並保留來源。',
  "We will review this Agent's recent tasks and instructions. If there are no recent tasks, we can only review its instructions. No task runs automatically.":
    '我們會檢視此代理程式最近的任務與指示。若沒有最近的任務，則只能檢視其指示。不會自動執行任何任務。',
  'Advice only — do not prepare changes': '只提供建議，不準備變更',
  'Uses your configured review model. Generating a suggestion does not change the Agent or run its tasks.':
    '使用您設定的檢視模型。產生建議不會變更代理程式，也不會執行其任務。',
  'Reviewing…': '檢視中…',
  'Get advice': '取得建議',
  'Generate suggestion': '產生改善建議',

  'Reviewing your Agent…': '正在檢視您的代理程式…',
  'Reading instructions and recent results. Elapsed: {seconds}s': '正在讀取指示與最近的成果。已經過 {seconds} 秒',
  'Please keep this window open. Nothing is applied until you choose Apply changes.':
    '請保持此視窗開啟。在您選擇「套用變更」之前，不會套用任何內容。',
  'Improvement summary': '改善摘要',
  'Advice ready — nothing changed': '建議已備妥，未變更任何內容',
  'Suggestion ready — review before applying': '改善建議已備妥，請先檢視再套用',
  'Review complete — no changes needed': '檢視完成，不需要變更',
  'This is a suggestion, not a verified improvement. Try a representative task after applying it.':
    '這是建議，尚未證實有所改善。套用後請試做一項有代表性的任務。',
  'These statistics were captured during this review. They do not measure a new version and do not update after a chat trial.':
    '這些統計資料取自這次檢視，並不衡量新版本，也不會在對話試用後更新。',
  'Previous execution success rate': '先前執行的成功率',
  Unknown: '未知',
  'Updated resources:': '已更新的資源：',

  'Improvement history and restore': '改善記錄與還原',
  'Saved changes': '已儲存的變更',
  'Improvements and rollback': '改善與還原',
  'Loading saved changes…': '正在載入已儲存的變更…',
  'No saved improvements yet. Describe a problem above to get started.': '尚無已儲存的改善。請在上方描述問題以開始。',
  'Currently using the restored version. The suggestions below are not active.':
    '目前使用還原後的版本。下方的建議並未生效。',
  "Applied changes update the Agent's saved instructions. Trying the updated Agent is a separate step. Restore returns its settings and resources to an earlier version; it cannot undo external actions.":
    '套用變更會更新代理程式已儲存的指示。試用更新後的代理程式是另外的步驟。還原會讓其設定與資源回到較早的版本，但無法復原對外部的動作。',
  'Could not confirm the version change. Check the current version below before trying again.':
    '無法確認版本變更。請先查看下方目前的版本，再試一次。',
  'Refresh history': '重新整理記錄',
  'Changes applied. Try the updated Agent next.': '已套用變更。接著請試用更新後的代理程式。',
  'Previous version restored. Your conversation history is preserved.': '已還原先前的版本。您的對話記錄已保留。',
  'Selected version restored. Your conversation history is preserved.': '已還原所選的版本。您的對話記錄已保留。',

  'Improvement: {v0}': '改善：{v0}',
  'Suggestion — not active': '建議，未生效',
  'Currently active': '目前使用中',
  'Historical version': '歷史版本',
  'Suggested — not applied': '已建議，未套用',
  'Saved — result verification needed': '已儲存，成果仍待確認',
  'Restored previous version': '已還原先前的版本',
  'Replaced by a newer version': '已由較新的版本取代',
  'Modified items:': '修改的項目：',
  'Review changes': '檢視變更',
  'Hide changes': '隱藏變更',
  'Apply changes': '套用變更',
  'Try updated Agent': '試用更新後的代理程式',
  'Restore previous version': '還原先前的版本',
  'Restore this version': '還原此版本',
  'Restore initial version': '還原最初的版本',
  'Restoring…': '還原中…',
  'Restore previous version?': '要還原先前的版本嗎？',
  "Restore this improvement's previous settings and resources. This starts a fresh conversation; retained history remains. External actions, project edits and outputs are not reversed.":
    '還原此改善之前的設定與資源。這會開始新的對話；保留的記錄仍在。對外部的動作、專案的編輯與成果不會復原。',
  'Restore this version?': '要還原此版本嗎？',
  "Directly restore this historical version's settings and resources in one step without rolling back one by one.":
    '一步直接還原此歷史版本的設定與資源，不需逐一還原。',
  'Restore initial version?': '要還原最初的版本嗎？',
  'Restore the Agent to its original state before any improvements were applied.':
    '將代理程式還原到套用任何改善之前的最初狀態。',

  'Review the behavior described above. The original instructions below are optional technical details.':
    '請檢視上方描述的行為。下方的原始指示是選讀的技術細節。',
  'Proposed trial — review before running': '建議的試用，請先檢視再執行',
  'Newly added': '新增',
  Removed: '已移除',
  'Updated content': '內容已更新',
  'Changes in {v0}': '{v0} 的變更',
  'Added or updated highlights': '新增或更新的重點',
  'Previous content replaced or removed': '已取代或移除的先前內容',
  'View full text before & after': '檢視變更前後的全文',
  Before: '變更前',
  After: '變更後',
  '(absent)': '（無）',
  '(removed)': '（已移除）',

  'Trial:': '試用：',
  'View trial result': '檢視試用成果',
  'Trial finished. Check the actual result before treating the improvement as verified.':
    '試用已結束。請先查看實際成果，再將改善視為已確認。',
  'Trial failed. Inspect the result before retrying or restoring.': '試用失敗。請先查看成果，再重試或還原。',
  'Trial status is separate from whether the result meets your requirements.':
    '試用狀態與成果是否符合您的需求是兩回事。',
  'The target Agent is unavailable. Return to the Agents list and refresh.':
    '無法使用目標代理程式。請回到代理程式清單並重新整理。',
  'Could not start a new session. Your request is still here.': '無法開始新的工作階段。您的要求仍在這裡。',
  'Please give a short example that demonstrates your latest improvement.': '請舉一個簡短的例子，展示您最近的改善。',

  'How this Agent works': '此代理程式的運作方式',
  'Input sources': '輸入來源',
  'Model profile': '模型等級',
  'Agent purpose': '代理程式用途',
  'Default task': '預設任務',
  'Coding mode': '程式開發模式',
  'Command access': '命令存取',
  'Combine tool calls': '合併工具呼叫',
  'Connected tools': '已連接的工具',
  'Bundled skills': '內建技能',
  'Agent name': '代理程式名稱',
  'Skill: {v0}': '技能：{v0}',
  'Script: {v0}': '指令碼：{v0}',
  'The Agent as it was before it changed itself. Apply this to go back, the newest of them first.':
    '代理程式變更自己之前的樣子。套用即可回到該版本，請從最新的一項開始。',
  'The Agent as it was before “{v0}” changed it. Apply this to go back, the newest of them first.':
    '「{v0}」變更此代理程式之前的樣子。套用即可回到該版本，請從最新的一項開始。',
  'Updated {v0} based on evolution analysis.': '已根據演進分析更新{v0}。',
  'Reviewed Agent instructions and execution history; no changes needed.':
    '已檢視代理程式的指示與執行記錄；不需要變更。',
};
