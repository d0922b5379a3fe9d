/** The icons of places that several lists lead to. */
import {
  BadgeCheck,
  Bell,
  CircleQuestionMark,
  GraduationCap,
  Inbox,
  Leaf,
  LifeBuoy,
  ListTodo,
  type LucideIcon,
  Palette,
  Search,
  SquareKanban,
} from 'lucide-react';

/**
 * `satisfies` checks each value against `LucideIcon` yet keeps the keys as they are, so asking for
 * a name that is missing here fails to compile.
 */
export const placeIcons = {
  work: ListTodo,
  inbox: Inbox,
  search: Search,
  approvals: BadgeCheck,
  lumra: SquareKanban,
  recess: Leaf,
  support: LifeBuoy,
  notifications: Bell,
  appearance: Palette,
  help: CircleQuestionMark,
  tutorials: GraduationCap,
} satisfies Record<string, LucideIcon>;
