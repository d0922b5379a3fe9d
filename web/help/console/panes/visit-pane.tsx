/*
 * Picks the pane for the chosen tab and gives it the props it needs. The selection goes only to
 * tickets, people and mailboxes, where something can be chosen.
 */
import type { SelectionProps } from '../window/selection.ts';
import type { VisitTab } from '../window/visit-tabs.tsx';
import { VisitChatPane } from './chat-pane.tsx';
import { VisitFilesPane } from './files-pane.tsx';
import { VisitMailboxesPane } from './mailboxes-pane.tsx';
import { VisitOverviewPane } from './overview-pane.tsx';
import { VisitPeoplePane } from './people-pane.tsx';
import { VisitTicketsPane } from './tickets-pane.tsx';

type VisitPaneProps = SelectionProps & {
  tab: VisitTab;
  conversationId: string | null;
  onConversation: (id: string | null) => void;
};

export function VisitPane({ tab, conversationId, onConversation, ...selecting }: VisitPaneProps) {
  // There is no default, so a tab added to VisitTab needs a case of its own here.
  switch (tab) {
    case 'overview':
      return <VisitOverviewPane scope={selecting.scope} />;
    case 'tickets':
      return <VisitTicketsPane {...selecting} />;
    case 'chat':
      // Changing tabs removes the chat pane, so the open conversation is passed in from above
      // instead of being kept inside it.
      return (
        <VisitChatPane
          scope={selecting.scope}
          conversationId={conversationId}
          onConversation={onConversation}
        />
      );
    case 'files':
      return <VisitFilesPane scope={selecting.scope} />;
    case 'people':
      return <VisitPeoplePane {...selecting} />;
    case 'mailboxes':
      return <VisitMailboxesPane {...selecting} />;
  }
}
