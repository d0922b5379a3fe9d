import type { Conversation } from '#shared/records/chat.ts';
import { features } from '../features.ts';

type FeaturePartsProps = {
  part: 'HeadButton' | 'HeadBadge' | 'Bar' | 'AboutSection';
  conversation: Conversation;
};

/** What other features show in one place of a conversation's screen. */
export const FeatureParts = ({ part, conversation }: FeaturePartsProps) =>
  // oxlint-disable-next-line react/no-array-index-key -- features never change places
  features.map(({ [part]: Part }, place) => Part && <Part key={place} conversation={conversation} />);
