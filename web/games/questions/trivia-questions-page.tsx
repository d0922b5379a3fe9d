/*
 * Shows the editor for the organization's own trivia questions to its owners and admins, and sends
 * everybody else back to the Recess page.
 */
import { Navigate } from 'react-router';
import { useMe } from '#web/foundation/me.tsx';
import { PageHead } from '#web/foundation/ui/page.tsx';
import { translate } from '#web/foundation/words.ts';
import { TriviaQuestionEditor } from './trivia-question-editor.tsx';

/** The organization's own questions. Whoever is not in charge would know the answers. */
export function TriviaQuestionsPage() {
  const { membership, varnoGuest } = useMe().me;
  // Without a membership both comparisons fail, so nobody is let in by default.
  const isInCharge = !varnoGuest && (membership?.role === 'owner' || membership?.role === 'admin');
  // `replace` keeps this page out of the history, so that going back does not run into the same
  // redirect.
  if (!isInCharge) return <Navigate to="/app/recess" replace />;
  return (
    <>
      <PageHead
        title={translate('Vavado trivia questions')}
        lead={translate(
          'Your own questions for Vavado Trivia. Each question has four answers and one correct answer.',
        )}
      />
      <TriviaQuestionEditor />
    </>
  );
}
