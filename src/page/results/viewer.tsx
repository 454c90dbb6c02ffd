import { DismissableLayer } from 'radix-ui/internal';
import type { ReactNode } from 'react';
import { classes } from '../shared/kit/classes.js';
import { LayerPlace } from '../shared/kit/layer-place.js';
import type { useViewer } from './use-viewer.js';

interface Props {
  viewer: ReturnType<typeof useViewer>;
  title: string;
  children: ReactNode;
}

/** A card on the page, or all over the window. */
export function Viewer({ viewer, title, children }: Props) {
  const { frame, dialog, isExpanded, height, collapse } = viewer;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: what is clicked in it concerns nobody around it
    // biome-ignore lint/a11y/useKeyWithClickEvents: as above
    <div ref={frame} style={{ height }} onClick={(event) => event.stopPropagation()}>
      <dialog
        ref={dialog}
        open
        role={isExpanded ? 'dialog' : 'region'}
        aria-label={title}
        onCancel={(event) => {
          event.preventDefault();
          collapse();
        }}
        className={classes(
          'm-0 w-full max-w-none text-inherit',
          isExpanded
            ? 'h-dvh max-h-none border-0 bg-surface p-0'
            : 'static rounded-lg border border-line bg-raised p-0 shadow-raised',
        )}
      >
        <LayerPlace value={isExpanded ? dialog.current : null}>{children}</LayerPlace>
        {isExpanded && (
          // Escape ends what is open above the viewer first, then the viewer, and never what lies below it.
          <DismissableLayer.Root
            onEscapeKeyDown={(event) => {
              event.preventDefault();
              collapse();
            }}
          />
        )}
      </dialog>
    </div>
  );
}
