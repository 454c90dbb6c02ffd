import { oneStop } from '../../shared/kit/one-stop.js';
import type { Account } from '../../shared/read-accounts.js';
import { renderAccount } from './account-card.js';

/** With more accounts than these, the rows are one stop of the Tab key, as those of a table are. */
const FEW = 10;

export function AccountList({ accounts }: { accounts: readonly Account[] }) {
  const isLong = accounts.length > FEW;
  return (
    <div key={`${isLong}`} ref={isLong ? oneStop : undefined} className="relative">
      {accounts.map((account, index) => (
        <div
          key={account.id}
          data-row={index}
          className="border-t border-line py-1.5 first:border-t-0 first:pt-0 last:pb-0"
        >
          {renderAccount(account)}
        </div>
      ))}
    </div>
  );
}
