/** For pages that show cards of Sibbo elsewhere than in its chat, or in a form of their own. */
export { ActionList } from '../actions/action-list.tsx';
export { useActionDoneToast } from '../actions/use-actions.tsx';
export { actionFailureText } from '../actions/words.ts';
export { confirmAction, confirmActions, useSibboStatus } from '../queries.ts';
