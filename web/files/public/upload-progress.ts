/** How far all running uploads of the page are together. */
export { subscribeUploads, uploadProgressSummary } from '../uploads/upload-store.ts';
