/*
 * Lists remembered things and lets the person drop each one and take that back on the spot. The
 * list only lays out the lines; every line has its own state and its own mutation, so waiting or
 * failing in one leaves its neighbours alone. A forgotten line stays in place, since its Undo
 * needs the record it still holds.
 */
import { useMutation } from '@tanstack/react-query';
import { Sparkles } from 'lucide-react';
import { useState } from 'react';
import type { NoticedMemory } from '#shared/records/sibbo.ts';
import text from '#web/foundation/look/text.module.css';
import { PlainButton } from '#web/foundation/ui/button.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { forgetMemory, restoreNoticed } from '../queries.ts';
import style from './answer.module.css';

/** What Sibbo has kept in mind of the person's words. */
export const NoticedList = ({ noticed }: { noticed: readonly NoticedMemory[] }) =>
  noticed.length > 0 && (
    <ul aria-label={translate('What Sibbo noticed')} className={style.noticed}>
      {noticed.map((memory) => (
        <NoticedLine key={memory.id} memory={memory} />
      ))}
    </ul>
  );

/**
 * The prop only gives the first value; from then on the line goes by its own state. The list keys
 * lines by id, so a memory with another id gets a fresh line.
 */
function NoticedLine({ memory: noticed }: { memory: NoticedMemory }) {
  // Kept again, it is another record.
  const [memory, setMemory] = useState(noticed);
  const [isForgotten, setForgotten] = useState(false);
  const changing = useMutation({
    // One mutation serves both directions, chosen by the state at the click. The restored record
    // replaces the old one, so a second Forget names the new record.
    mutationFn: async () => {
      if (isForgotten) setMemory(await restoreNoticed(memory));
      else await forgetMemory(memory);
      // Reached only when the call went through. After a failure the line keeps its state, the
      // error appears below, and the same button tries the same call again.
      setForgotten(!isForgotten);
    },
  });
  const { about, text: kept } = memory;
  return (
    <li>
      <Sparkles />
      <p>
        {isForgotten && <i>{translate('Forgotten.')}</i>}
        {!isForgotten &&
          (about.kind === 'client'
            ? translate('Sibbo noticed about {name}: {text}', { name: about.client.name, text: kept })
            : translate('Sibbo noticed: {text}', { text: kept }))}{' '}
        <PlainButton className={text.link} disabled={changing.isPending} onClick={() => changing.mutate()}>
          {isForgotten ? translate('Undo') : translate('Forget')}
        </PlainButton>
      </p>
      <ErrorNotice error={changing.error} />
    </li>
  );
}
