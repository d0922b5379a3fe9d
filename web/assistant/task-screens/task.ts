export type TaskName = 'sort' | 'sprint' | 'dictate' | 'receipt' | 'activity';

export type TaskProps = {
  /** The ticket that is open behind the sheet. */
  ticketId: string | null;
  onBack: () => void;
  /** The person goes to another page. */
  onLeave: () => void;
  /** Hears when Sibbo begins to think, and when it has an answer. */
  onRunning: (isRunning: boolean) => void;
  onRecording: (isRecording: boolean) => void;
};
