/** `forbidden`: not in this role; `missing`: what it names is not on the board; `illegal`: breaks a rule. */
type BoardRuleCode = 'forbidden' | 'missing' | 'illegal';

/** Why a change of a board is refused. The message is meant for the person. */
export class BoardRuleError extends Error {
  override name = 'BoardRuleError';
  readonly code: BoardRuleCode;

  constructor(code: BoardRuleCode, message: string) {
    super(message);
    this.code = code;
  }
}
