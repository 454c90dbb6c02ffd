import { desktop as family } from '../contracts/desktop/desktop.js';
import { Refusal } from '../contracts/operation.js';
import { serve } from '../contracts/serve.js';
import type { DesktopService } from './desktop-service.js';
import { inTime } from './in-background.js';

export function desktopHandlers({ desktop }: { readonly desktop: DesktopService | undefined }) {
  if (!desktop) {
    const detail = 'Desktop operations require a direct user request in the desktop owner.';
    return serve(family, new Refusal('INVALID_REQUEST', detail));
  }
  const after = async (work: void | Promise<void>) => {
    try {
      await inTime(Promise.resolve(work));
    } catch (error) {
      const detail = error instanceof Error ? error.message : 'Desktop operation failed.';
      throw error instanceof Refusal ? error : new Refusal('INVALID_REQUEST', detail);
    }
    return desktop.status();
  };
  return serve(family, {
    'desktop.status': () => after(),
    'desktop.show': () => after(desktop.show()),
    'desktop.hide': () => after(desktop.hide()),
    'desktop.lock': () => after(desktop.lockNow()),
    'desktop.unlock': ({ password }) => after(desktop.unlock(password)),
    'desktop.password': ({ currentPassword, newPassword }) =>
      after(desktop.changePassword(currentPassword, newPassword)),
    'desktop.security': () => after(desktop.openSecurity()),
    'desktop.notification.test': () => after(desktop.notices.test()),
  });
}
