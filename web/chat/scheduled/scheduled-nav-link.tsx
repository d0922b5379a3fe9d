/*
 * Leads to the scheduled messages from the navigation, with their number, and draws nothing when
 * there are none. The same count and address serve two forms: an entry of the sidebar, or a panel
 * with a single row for phones.
 */
import { Clock } from 'lucide-react';
import { Link } from 'react-router';
import { countText } from '#web/foundation/format.ts';
import { classes } from '#web/foundation/look/classes.ts';
import controls from '#web/foundation/look/controls.module.css';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { Count, SidebarLink } from '#web/foundation/ui/sidebar-link.tsx';
import { translate } from '#web/foundation/words.ts';
import { useScheduledMessages } from './queries.ts';

/** The way to what waits to be sent, as long as something does. */
export function ScheduledNavLink({ phone = false }: { phone?: boolean }) {
  // While the list loads, and for guests, whose query never runs, there is no data; the empty list
  // then keeps the link away.
  const { data: waiting = [] } = useScheduledMessages();
  // Failed messages count too, since the query drops only sent ones.
  const n = waiting.length;
  if (n === 0) return null;
  const link = { to: '/app/chat/scheduled' };
  // The whole phrase is for screen readers; the eye gets just the number.
  const label = translate('{n} scheduled', { n });
  if (!phone) {
    return (
      <SidebarLink {...link} icon={<Clock />} name={translate('Scheduled')}>
        <Count label={label}>{countText(n)}</Count>
      </SidebarLink>
    );
  }
  return (
    <section className={panel.panel}>
      <div className={panel.rows}>
        <Link {...link} className={panel.row}>
          <Clock />
          <span className={classes(panel.text, text.clip)}>{translate('Scheduled')}</span>
          <span role="img" aria-label={label} className={controls.count}>
            {countText(n)}
          </span>
        </Link>
      </div>
    </section>
  );
}
