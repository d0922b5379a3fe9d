/*
 * Shows the numbers of a visit at a glance, in one card each for inbox, chat, people and files. A
 * single query brings them all, so the cards appear and refresh together once VisitQueryView has
 * data. The pane picks the rows and their labels, and Card decides how a value is written.
 */
import { formatNumber, formatSize } from '#web/foundation/format.ts';
import panel from '#web/foundation/look/panel.module.css';
import { translate } from '#web/foundation/words.ts';
import { useVisitOverview } from '../queries.ts';
import type { VisitScope } from '../visit-scope.ts';
import { VisitPaneHead, VisitQueryView } from './pane-parts.tsx';
import style from './panes.module.css';

/**
 * Needs only the scope, since nothing here can be chosen. The count of mailboxes is a plain number
 * in the answer, beside the grouped ones, and is shown in the card for people.
 */
export function VisitOverviewPane({ scope }: { scope: VisitScope }) {
  return (
    <>
      <VisitPaneHead title={translate('Overview')} />
      <VisitQueryView query={useVisitOverview(scope)}>
        {({ tickets, conversations, people, mailboxes, files }) => (
          <section aria-label={translate('Counts')} className={style.counts}>
            <Card
              title={translate('Inbox')}
              rows={[
                [translate('Need a reply'), tickets.needsReply],
                [translate('Waiting'), tickets.waiting],
                [translate('Done'), tickets.done],
                [translate('Spam'), tickets.spam],
                [translate('In Trash'), tickets.deleted],
              ]}
            />
            <Card
              title={translate('Chat')}
              rows={[
                [translate('Channels'), conversations.channels],
                [translate('Direct messages'), conversations.direct],
                [translate('Groups'), conversations.groups],
              ]}
            />
            <Card
              title={translate('People')}
              rows={[
                [translate('Owners'), people.owners],
                [translate('Administrators'), people.admins],
                [translate('Members'), people.members],
                [translate('Guests'), people.guests],
                [translate('Mailboxes'), mailboxes],
              ]}
            />
            <Card
              title={translate('Files')}
              rows={[[translate('Files'), `${formatNumber(files.count)} · ${formatSize(files.bytes)}`]]}
            />
          </section>
        )}
      </VisitQueryView>
    </>
  );
}

/**
 * The label is also the React key of its row, so labels within one card must differ. A value given
 * as a string must already be formatted.
 */
type CardProps = { title: string; rows: readonly (readonly [label: string, value: number | string])[] };

/**
 * Numbers are formatted here and strings are shown as they come. That lets the files card put a
 * count and a size into one value, while a count of 0 still appears as a row.
 */
const Card = ({ title, rows }: CardProps) => (
  <div className={panel.panel}>
    <h3>{title}</h3>
    <dl>
      {rows.map(([label, value]) => (
        <div key={label}>
          <dt>{label}</dt>
          <dd>{typeof value === 'number' ? formatNumber(value) : value}</dd>
        </div>
      ))}
    </dl>
  </div>
);
