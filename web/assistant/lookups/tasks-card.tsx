import { atNoon, dayWithoutYear } from '#web/foundation/format.ts';
import { translate } from '#web/foundation/words.ts';
import type { CardProps } from './card-props.ts';
import { LookupFrame, LookupRow, LookupRows } from './frame.tsx';

/** Tasks in the CRM. */
export const TasksCard = ({ card: { data } }: CardProps<'crm.tasks'>) => (
  <LookupFrame title={translate('Tasks')}>
    <LookupRows rows={data.tasks} none={translate('No tasks.')}>
      {({ id, title, dueOn, client, done }) => (
        <LookupRow
          key={id}
          title={done ? <s>{title}</s> : title}
          detail={[dueOn && translate('due {date}', { date: dayWithoutYear(atNoon(dueOn)) }), client?.name]}
        />
      )}
    </LookupRows>
  </LookupFrame>
);
