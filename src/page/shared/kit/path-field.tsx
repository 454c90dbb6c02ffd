import { FolderOpen } from 'lucide-react';
import { type ComponentProps, type ReactNode, use } from 'react';
import type { Bridge } from '../bridge.js';
import { t } from '../language/translate.js';
import { useAct } from '../use-act.js';
import { Button } from './button.js';
import { TextField, useField } from './field.js';
import { EditedContext } from './form.js';

interface PickProps {
  /** A window without the system's dialog shows no button. */
  api: Partial<Pick<Bridge, 'pickPaths'>>;
  mode: 'file' | 'directory';
  /** Gets one path or several, and is not called when the user cancels. */
  onPick: (paths: [string, ...string[]]) => void;
  disabled?: boolean;
  /** Says that the system's dialog could not be opened. */
  lost?: string;
  /** "Add folder…" */
  children: ReactNode;
}

/** Opens the system's own dialog. */
export function PickPaths({ api: { pickPaths }, mode, onPick, disabled, lost, children }: PickProps) {
  const { busy, error, act } = useAct();
  if (!pickPaths) return null;
  const pick = () =>
    act(
      'picking',
      async () => {
        const [first, ...others] = await pickPaths({ mode });
        if (first !== undefined) onPick([first, ...others]);
      },
      lost ?? t('Could not choose a file.'),
    );
  return (
    <>
      <Button icon={FolderOpen} look="line" size="md" disabled={disabled} busy={busy} onClick={pick}>
        {children}
      </Button>
      {error && (
        <p role="alert" className="w-full text-xs text-bad-ink">
          {error}
        </p>
      )}
    </>
  );
}

interface FieldProps extends Omit<ComponentProps<'input'>, 'value' | 'onChange'>, Pick<PickProps, 'api' | 'mode'> {
  value: string;
  onChange: (path: string) => void;
  /** The word on its button: "Choose SQLite file". */
  choose: string;
}

/** A path that is typed, or chosen where that is possible. */
export function PathField({ value, onChange, api, mode, choose, disabled, ...rest }: FieldProps) {
  const field = useField();
  const edited = use(EditedContext);
  const pick = ([path]: readonly [string, ...string[]]) => {
    onChange(path);
    if (field) edited(field.name);
  };
  return (
    <div className="flex flex-wrap gap-2">
      <TextField
        spellCheck={false}
        autoComplete="off"
        disabled={disabled}
        className="min-w-48 flex-1"
        value={value}
        onChange={({ target }) => onChange(target.value)}
        {...rest}
      />
      <PickPaths api={api} mode={mode} disabled={disabled === true} onPick={pick}>
        {choose}
      </PickPaths>
    </div>
  );
}
