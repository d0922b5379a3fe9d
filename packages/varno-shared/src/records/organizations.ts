/** GET /company */
export type OrganizationDetails = {
  name: string;
  /** Such as Europe/Paris. */
  timezone: string;
  address: string | null;
  phone: string | null;
  email: string | null;
  website: string | null;
  createdAt: string;
  canEdit: boolean;
  /** They may take its data along, and delete it. */
  canDelete: boolean;
};

/** All that the person can read in their organization, as one ZIP. */
export type DataExport = {
  id: string;
  status: 'queued' | 'running' | 'failed' | 'ready';
  createdAt: string;
  /** When a finished one is deleted. */
  expiresAt: string | null;
  sizeBytes: number | null;
  fileCount: number | null;
  /** Files that could not be read, or not whole. */
  skippedCount: number | null;
};

/** GET /exports */
export type DataExports = { exports: DataExport[]; canStart: boolean; reason: string | null };
