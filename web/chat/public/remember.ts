export { rememberConversation } from '../data/recent-conversations.ts';
