/** For whoever lets Sibbo take notes elsewhere than in a room: its meetings, their sound, and what becomes of them. */
export { announce, endAt, pauseAt, pauseMeeting, resumeMeeting, startMeeting } from '../life.ts';
export {
  liveFor,
  type MeetingRow,
  meetingFor,
  notesOf,
  ownMeeting,
  rowOf,
  tellOfMeeting,
} from '../meetings.ts';
export { keepPiece, type SentSound } from '../pieces.ts';
