/** What a visitor filled in before the chat, as far as the organization asks for it. */
import { Refusal } from '#server/core/refusal.ts';
import type { Ticket } from '#shared/records/tickets.ts';
import type { PreChatQuestion } from '#shared/rules/live-chat.ts';
import type { StartVisitorChat } from '#shared/rules/live-chat-visitors.ts';
import type { Widget } from './settings.ts';

/**
 * The field is the path under which the form shows the message.
 */
const missing = (message: string, field: string) => new Refusal(422, 'invalid', message, [field]);

/**
 * What the organization does not ask for is dropped, even if it was sent; an empty value becomes
 * null.
 */
export function visitorNamed(
  { askName, askEmail }: Pick<Widget, 'askName' | 'askEmail'>,
  { name, email }: StartVisitorChat,
): { name: string | null; email: string | null } {
  if (askName === 'required' && !name) throw missing('Tell us your name.', 'name');
  if (askEmail === 'required' && !email) throw missing('Tell us your email address.', 'email');
  return {
    name: (askName !== 'off' && name) || null,
    email: (askEmail !== 'off' && email) || null,
  };
}

/**
 * Goes by the questions, so answers under unknown ids are ignored.
 */
export function answersTo(
  questions: readonly PreChatQuestion[],
  given: StartVisitorChat['answers'] = {},
): Ticket['answers'] {
  return questions.flatMap(({ id, kind, label, required, choices }) => {
    const answer = given[id];
    const isTicked = answer === true;
    const text = typeof answer === 'string' ? answer.trim() : '';
    // A checkbox counts as ticked for a literal true, not for the text “true”.
    const value = kind === 'checkbox' ? isTicked : text;
    if (required && !value) throw missing(`Answer “${label}” first.`, `answers.${id}`);
    // An optional choice may stay empty, but may not be made up.
    if (kind === 'choice' && text && !choices.includes(text)) {
      throw missing(`Choose one of the answers to “${label}”.`, `answers.${id}`);
    }
    // Empty text leaves no answer; an unticked box is kept as false.
    return value === '' ? [] : [{ id, label, value }];
  });
}
