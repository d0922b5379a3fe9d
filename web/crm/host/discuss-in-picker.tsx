/*
 * Lets a person choose the chat conversation or colleague that a CRM record's card should go to.
 * The sidebar's conversations and the people list become share targets, which the typed text
 * filters and three sections show. A chosen conversation goes straight to `goTo`; a chosen person
 * first goes through `openDirect`, and the id it answers with goes to `goTo`. There the share is
 * handed to an open message box or held for the next one, then the page changes and the drawer
 * closes.
 */
import { useMutation } from '@tanstack/react-query';
import { type ReactNode, useId, useState } from 'react';
import { useLocation, useNavigate } from 'react-router';
import type { CrmHostMessageOf } from '#shared/rules/crm-host.ts';
import { openDirect } from '#web/chat/public/queries.ts';
import { TargetPicture } from '#web/chat/public/share-target-picker.tsx';
import { buildShareTargets, type ShareTarget } from '#web/chat/public/share-targets.ts';
import { useChatSidebar } from '#web/foundation/chat-sidebar.tsx';
import controls from '#web/foundation/look/controls.module.css';
import text from '#web/foundation/look/text.module.css';
import { useMe } from '#web/foundation/me.tsx';
import { usePeople } from '#web/foundation/queries.ts';
import { Button, PlainButton } from '#web/foundation/ui/button.tsx';
import { Drawer } from '#web/foundation/ui/dialogs.tsx';
import { TextField } from '#web/foundation/ui/fields.tsx';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { CrmCardView } from '../public/crm-card.tsx';
import style from './discuss-in-picker.module.css';
import { deliverCrmShare, holdCrmShare, type ShareMessage } from './shared-records.ts';

type DiscussInPickerProps = {
  share: Pick<CrmHostMessageOf<'crm:discuss'>, 'token' | 'card'>;
  onClose: () => void;
};

/** Asks where a record of the CRM is to be talked about. Its card then waits there in the message box. */
export function DiscussInPicker({ share: { token, card }, onClose }: DiscussInPickerProps) {
  const [typed, setTyped] = useState('');
  // Until the sidebar has data the drawer shows skeleton rows. People have no such wait: without
  // data they count as an empty list, and their rows join when it comes.
  const side = useChatSidebar().data;
  const people = usePeople().data ?? [];
  const me = useMe().me.membership?.id;
  const { pathname } = useLocation();
  const navigate = useNavigate();

  const goTo = (conversationId: string) => {
    // `requestId` is null because no `requestCrmShare` call waits for this share.
    const share: ShareMessage = { v: 1, type: 'crm:share', requestId: null, token, card };
    const path = `/app/chat/${conversationId}`;
    // Delivery is tried only if the page already shows the chosen conversation, since its box has
    // registered and would not pick up a held share. From `/app/chat/a`, choosing `a` delivers at
    // once, while choosing `b` holds the share and then navigates.
    const isTaken = pathname === path && deliverCrmShare(share, conversationId);
    // This has to come before `navigate`: a box looks for a held share only at the moment it
    // registers. It also covers the right page with no box that takes the card.
    if (!isTaken) holdCrmShare(share, conversationId);
    if (pathname !== path) void navigate(path);
    onClose();
  };
  // All person rows share this mutation, so one pending call disables them all. The step to `goTo`
  // is given to `mutate` and not here, because React Query runs callbacks of `mutate` only while
  // the component is mounted.
  const beginning = useMutation({ mutationFn: (membershipId: string) => openDirect([membershipId]) });

  // Spaces around the text don't count, so " ann " finds "Anna". An empty filter is part of every
  // label and keeps all rows.
  const filter = typed.trim();
  const found = buildShareTargets(side, people, me).filter(
    ({ kind, label }) => kind !== 'self' && label.toLowerCase().includes(filter.toLowerCase()),
  );
  const isChannel = (target: ShareTarget) =>
    target.kind === 'conversation' && target.conversation.kind === 'channel';
  const isPerson = ({ kind }: ShareTarget) => kind === 'person';
  const rows = (which: (target: ShareTarget) => boolean) =>
    found.filter(which).map((target) => (
      <PlainButton
        key={target.key}
        className={controls.rowButton}
        disabled={isPerson(target) && beginning.isPending}
        onClick={() => {
          if (target.kind === 'conversation') goTo(target.conversation.id);
          if (target.kind === 'person') {
            // Not once the sheet is closed.
            beginning.mutate(target.person.membershipId, { onSuccess: ({ id }) => goTo(id) });
          }
        }}
      >
        <TargetPicture target={target} />
        <span dir="auto" className={text.clip} title={target.label}>
          {target.label}
        </span>
      </PlainButton>
    ));
  return (
    <Drawer
      open
      onClose={onClose}
      title={translate('Discuss in Halvo Varno')}
      footer={
        <Button variant="secondary" onClick={onClose}>
          {translate('Cancel')}
        </Button>
      }
    >
      <div className={style.picker}>
        <p className={text.soft}>
          {translate('Where should this go? The card goes into the composer; you still press Send.')}
        </p>
        <CrmCardView card={card} />
        <ErrorNotice error={beginning.error} />
        <TextField
          autoFocus
          type="search"
          autoComplete="off"
          label={translate('Filter')}
          placeholder={translate('Type a name')}
          value={typed}
          onChange={({ target }) => setTyped(target.value)}
        />
        {side ? (
          <>
            <Section title={translate('Channels')}>{rows(isChannel)}</Section>
            <Section title={translate('Direct messages')}>
              {rows((target) => !isChannel(target) && !isPerson(target))}
            </Section>
            <Section title={translate('People')}>{rows(isPerson)}</Section>
            {found.length === 0 && (
              <p role="status" className={text.muted}>
                {translate('Nothing matches “{filter}”.', { filter })}
              </p>
            )}
          </>
        ) : (
          <SkeletonRows />
        )}
      </div>
    </Drawer>
  );
}

/** Nothing without rows. */
function Section({ title, children }: { title: string; children: readonly ReactNode[] }) {
  // The hook stands before the early return, as hooks must run in the same order on each render.
  const id = useId();
  if (children.length === 0) return null;
  return (
    <section aria-labelledby={id}>
      <h3 id={id}>{title}</h3>
      {children}
    </section>
  );
}
