/*
 * Puts the nickname form for one colleague in a drawer, which is open as long as `member` is set.
 * A successful save closes it through onClose, and the parent then has to clear `member`.
 */
import { Drawer } from '#web/foundation/ui/dialogs.tsx';
import { translate } from '#web/foundation/words.ts';
import { NicknameForm } from '../profile/nickname-form.tsx';

type NicknameDialogProps = {
  /** Nobody while it is closed. */
  member: { id: string; name: string } | null;
  /**
   * Undefined while it is not known, which keeps the form from saving; null for none.
   */
  nickname: string | null | undefined;
  onClose: () => void;
};

/** For Owners and Administrators, who set everybody's. */
export function NicknameDialog({ member, nickname, onClose }: NicknameDialogProps) {
  // The title is built while the drawer is closed too, when there is no member.
  const name = member?.name ?? '';
  return (
    <Drawer open={member !== null} onClose={onClose} title={translate('Nickname for {name}', { name })}>
      <p>{translate('Everyone on the team sees it next to their name.')}</p>
      {member && (
        <NicknameForm
          whose={member.id}
          current={nickname}
          label={translate('What people here call {name}', { name })}
          hint={translate('For example MD. Sibbo knows them by this too.')}
          onSaved={onClose}
        />
      )}
    </Drawer>
  );
}
