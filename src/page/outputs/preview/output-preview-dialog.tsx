import { ExternalLink } from 'lucide-react';
import { fileName } from '../../../contracts/file-name.js';
import { isOfficePath } from '../../../contracts/outputs/output-result.js';
import { Button } from '../../shared/kit/button.js';
import { Sheet } from '../../shared/kit/sheet.js';
import { useUiLocale } from '../../shared/language/locale.js';
import { t } from '../../shared/language/translate.js';
import { openOutput } from '../../shared/open-output.js';
import type { Dialogs } from '../../shared/places.js';
import type { DialogProps } from '../../shared/screen.js';
import { useWorkspace } from '../../shared/workspace.js';
import { ConvertButton } from './convert-button.js';
import { PreviewPane } from './preview-pane.js';
import { reportOwner } from './report-owner.js';
import { useChangedOutput } from './use-changed-output.js';
import { usePreview } from './use-preview.js';

type Props = DialogProps & Dialogs['preview'];

/** One file beside whatever led to it. */
export function OutputPreviewDialog({ api, path, sha, onClose }: Props) {
  useUiLocale();
  const { actions } = useWorkspace();
  const [round, look] = useChangedOutput(api);
  const view = usePreview(api, path, round);
  const followUp = (prompt: string) => actions.reportFollowup(prompt, reportOwner(path, view.preview) ?? undefined);
  return (
    <Sheet
      title={`${fileName(path)} · Output`}
      description="Current saved file. An earlier chat card may refer to an older revision."
      actions={
        <Button look="line" icon={ExternalLink} onClick={() => openOutput(path)}>
          {isOfficePath(path) ? t('Open') : 'Open in new window'}
        </Button>
      }
      onClose={onClose}
    >
      <div className="flex h-full flex-col">
        <PreviewPane
          key={path}
          api={api}
          path={path}
          view={view}
          expectedSha={sha}
          actions={<ConvertButton api={api} path={path} onClosed={look} />}
          onFollowup={followUp}
        />
      </div>
    </Sheet>
  );
}
