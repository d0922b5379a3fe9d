/** A sign-in somewhere else that waits for its person to confirm it here. */
export type SignInApproval = {
  id: string;
  /** Where somebody signs in: "Chrome on Windows". */
  device: string;
  network?: string;
  /** One of them stands on the sign-in screen. */
  choices: number[];
  createdAt: string;
  expiresAt: string;
};

/** GET /sign-in-approvals */
export type SignInApprovals = {
  data: SignInApproval[];
  /** Whether this session may answer them. */
  canApprove: boolean;
  /** Why not: `unavailable`, `mfa_required` or another code, and a sentence for the person. */
  reason?: string;
  message?: string;
};

export type SignInOutcome = 'approved' | 'wrong_number' | 'denied';
