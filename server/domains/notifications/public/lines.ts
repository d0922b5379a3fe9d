export { notificationLines } from '../items.ts';
