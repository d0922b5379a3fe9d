/*
 * Lets somebody look up a client by part of the name and choose one for the task. The choice
 * belongs to the parent, which gets it through `onChange`; only the typed text and the result of
 * the search are kept here. With a client chosen, a chip that removes it stands where the search
 * field was.
 */
import { useMutation } from '@tanstack/react-query';
import { X } from 'lucide-react';
import { type KeyboardEvent, useRef, useState } from 'react';
import { inEnglish } from '#shared/words.ts';
import { classes } from '#web/foundation/look/classes.ts';
import controls from '#web/foundation/look/controls.module.css';
import text from '#web/foundation/look/text.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { TextField } from '#web/foundation/ui/fields.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { tasksApi } from '../public/queries.ts';
import style from './my-tasks.module.css';

/** Of the CRM. */
export type TaskClient = { crmId: string; name: string };

type TaskClientFieldProps = {
  /**
   * Null shows the search field, a client shows the chip.
   */
  client: TaskClient | null;
  disabled: boolean;
  onChange: (client: TaskClient | null) => void;
};

/** Whom the task is for. */
export function TaskClientField({ client, disabled, onChange }: TaskClientFieldProps) {
  const [typed, setTyped] = useState('');
  const finding = useMutation({ mutationFn: tasksApi.clients });
  const place = useRef<HTMLDivElement>(null);
  const isBlank = typed.trim() === '';
  const find = () => {
    // Enter gets here without passing the disabled state of the button, so a blank text and a
    // search under way are checked here as well.
    if (!isBlank && !finding.isPending) finding.mutate(typed.trim());
  };
  // Used for choosing and, with null, for removing. The reset takes away the matches, which would
  // otherwise stay listed under the chosen client. The focus waits for the next frame, when the
  // new content is drawn, and goes to the first button or input: the chip after choosing, the text
  // field after removing.
  function choose(chosen: TaskClient | null) {
    onChange(chosen);
    finding.reset();
    setTyped('');
    // What had the focus is gone.
    requestAnimationFrame(() => place.current?.querySelector<HTMLElement>('button, input')?.focus());
  }
  function onKeyDown(event: KeyboardEvent) {
    // While an input method is composing, Enter confirms the characters and must not start a
    // search.
    if (event.key !== 'Enter' || event.nativeEvent.isComposing) return;
    // Enter would add the task.
    event.preventDefault();
    // A blank text finds nothing, yet Enter has been held back by then, so it does not submit the
    // form around this field either.
    find();
  }
  // Undefined before the first search and after a reset, so the status area is empty then. A
  // request that fails shows in the notice instead; an answer whose state is not `ok` gets its own
  // sentence.
  const { data: found } = finding;
  return (
    <div ref={place} className={style.client}>
      <p>
        {translate('Client in Halvo CRM')} <span className={text.muted}>{inEnglish('(optional)')}</span>
      </p>
      {client ? (
        <button
          type="button"
          className={classes(controls.chip, style.chosen)}
          aria-label={translate('Remove the client')}
          title={translate('Remove the client')}
          disabled={disabled}
          onClick={() => choose(null)}
        >
          <bdi>{client.name}</bdi>
          <X />
        </button>
      ) : (
        <div className={style.find}>
          <TextField
            label={translate('Find a client')}
            placeholder={translate('Part of the name')}
            autoComplete="off"
            maxLength={120}
            value={typed}
            readOnly={disabled}
            onKeyDown={onKeyDown}
            onChange={({ target }) => setTyped(target.value)}
          />
          <Button variant="secondary" busy={finding.isPending} disabled={isBlank || disabled} onClick={find}>
            {translate('Find')}
          </Button>
        </div>
      )}
      <ErrorNotice error={finding.error} />
      <div role="status" className={style.found}>
        {found && found.state !== 'ok' && translate('Halvo CRM could not search just now.')}
        {found?.state === 'ok' && found.data.length === 0 && translate('No client by that name.')}
        {found?.state === 'ok' &&
          found.data.map(({ id, name }) => (
            <Button
              key={id}
              variant="secondary"
              size="sm"
              disabled={disabled}
              onClick={() => choose({ crmId: id, name })}
            >
              <bdi>{name}</bdi>
            </Button>
          ))}
      </div>
    </div>
  );
}
