import type { SibboAction } from '#shared/records/sibbo.ts';
import { ActionCard } from './action-card.tsx';
import style from './actions.module.css';
import { BulkTicketPlan } from './bulk-ticket-plan.tsx';
import { type OnChanged, useOtherWindows } from './use-actions.tsx';
import { actionCardGroup } from './words.ts';

type ActionListProps = {
  actions: readonly SibboAction[];
  onChanged: OnChanged;
  /** The person goes to another screen. */
  onLeave: () => void;
  /** Sibbo is at work, and cannot be asked. */
  busy?: boolean;
  /** Has the words of a card written anew. */
  onRewrite?: ((action: SibboAction) => void) | undefined;
};

/** The cards of one answer. Changes of tickets that belong together stand first, as one plan. */
export function ActionList({ actions, onChanged, onLeave, busy = false, onRewrite }: ActionListProps) {
  useOtherWindows(actions, onChanged);
  const { plans, others } = plansIn(actions);
  const groups = new Set<string>();
  /** Who sees what a card does is said once for all of its kind. */
  const isFirstOf = (action: SibboAction): boolean => {
    const group = actionCardGroup(action);
    const isFirst = !groups.has(group);
    groups.add(group);
    return isFirst;
  };
  return (
    <div className={style.list}>
      {plans.map((plan) => (
        <BulkTicketPlan
          key={plan[0].batchId}
          actions={plan}
          onChanged={onChanged}
          onLeave={onLeave}
          lock={isFirstOf(plan[0])}
        />
      ))}
      {others.map((action) => (
        <ActionCard
          key={action.id}
          {...{ action, onChanged, onLeave, busy, onRewrite }}
          lock={isFirstOf(action)}
        />
      ))}
    </div>
  );
}

type TicketAction = SibboAction<'ticket.update'>;
type Plan = readonly [TicketAction, ...TicketAction[]];

/** One that was put away stays in its plan: the others would jump if it fell apart. */
export function plansIn(actions: readonly SibboAction[]): { plans: Plan[]; others: SibboAction[] } {
  const changes = actions.filter((action): action is TicketAction => action.kind === 'ticket.update');
  const plans = [...Map.groupBy(changes, ({ batchId }) => batchId)]
    .filter(([batchId, batch]) => batchId !== null && batch.length > 1)
    .map(([, batch]) => batch as unknown as Plan);
  const planned = new Set<SibboAction>(plans.flat());
  return { plans, others: actions.filter((action) => !planned.has(action)) };
}
