/** Whether an answer reaches nobody but the ticket's client, who may read then what the CRM knows of them. */
export { onlyClientAnswered } from '../drafting/client-records.ts';
