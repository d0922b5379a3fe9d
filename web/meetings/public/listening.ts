/** Sibbo where it listens: for the screens of calls and presentations. */
export type { ListenRoom } from '../listening/announcement.ts';
export type { ListenerStatus } from '../listening/listener.ts';
export { presenceShown, serverSilenceNote, useSibboNoticeOnce } from '../listening/presence.ts';
export {
  callSibboTarget,
  presentationSibboTarget,
  type SibboTarget,
  useSibboState,
} from '../listening/queries.ts';
export { useSibboListener } from '../listening/use-sibbo-listener.ts';
