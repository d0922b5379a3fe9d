/*
 * Draws the icon that belongs to a kind of CRM record.
 */
import { Briefcase, Contact, FileText, ListTodo, ReceiptText, ScrollText } from 'lucide-react';
import type { CrmCard } from '#shared/rules/crm.ts';

/**
 * A new kind needs an entry here, or the lookup below has no icon.
 */
const ICONS = {
  client: Contact,
  job: Briefcase,
  task: ListTodo,
  document: FileText,
  invoice: ReceiptText,
  quote: ScrollText,
};

export function RecordIcon({ kind }: Pick<CrmCard, 'kind'>) {
  const Icon = ICONS[kind];
  return <Icon />;
}
