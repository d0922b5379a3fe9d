/** For pages that show a card of Sibbo in a form of their own. */
export { useActionDoneToast } from '../actions/use-actions.tsx';
export { actionFailureText } from '../actions/words.ts';
export { confirmAction } from '../queries.ts';
