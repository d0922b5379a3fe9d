import { Navigate, Route, Routes } from 'react-router';
import { ShellChooser } from './root/shell-chooser.tsx';
import { SignInGate } from './root/sign-in-gate.tsx';
import type { SignedIn } from './root/signed-in.ts';
import { SignInProblemPage } from './sign-in/sign-in-problem-page.tsx';
import { SignedOutRoute } from './sign-in/signed-out-route.tsx';

export function AppRoutes({ signedIn, refresh }: { signedIn: SignedIn; refresh: () => Promise<void> }) {
  const app = (
    <SignInGate signedIn={signedIn} refresh={refresh}>
      {(me) => <ShellChooser me={me} refresh={refresh} />}
    </SignInGate>
  );
  return (
    <Routes>
      <Route path="/app/*" element={app} />
      <Route path="/signed-out" element={<SignedOutRoute signedIn={signedIn} />} />
      <Route path="/sign-in-problem" element={<SignInProblemPage />} />
      <Route path="*" element={<Navigate to="/app" replace />} />
    </Routes>
  );
}
