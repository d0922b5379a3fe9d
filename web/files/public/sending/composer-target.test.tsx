/*
 * Checks that a viewer reaches the composer of its nearest provider, with one provider nested in
 * another, and gets null once that composer is gone.
 */
import { render } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { useTargetComposer } from '../../composer-slot.ts';
import { ComposerTargetProvider, useComposerTarget } from './composer-target.tsx';

test('files go to the composer beside them, for as long as it is there', () => {
  const add = vi.fn<(name: string) => boolean>(() => true);
  const Composer = ({ name }: { name: string }) => {
    // Passes on the name instead of the files, so the recorded calls tell which composer was
    // reached.
    useComposerTarget(
      () => add(name),
      () => {},
    );
    return null;
  };
  const targets: Record<string, ReturnType<typeof useTargetComposer>> = {};
  const Viewer = ({ of }: { of: string }) => {
    targets[of] = useTargetComposer();
    return null;
  };
  const page = (hasReply: boolean) => (
    <ComposerTargetProvider>
      <Viewer of="e-mails" />
      {hasReply && <Composer name="reply" />}
      <ComposerTargetProvider>
        <Viewer of="discussion" />
        <Composer name="discussion" />
      </ComposerTargetProvider>
    </ComposerTargetProvider>
  );
  const { rerender } = render(page(true));
  for (const of of ['e-mails', 'discussion']) targets[of]?.()?.add([]);
  expect(add.mock.calls).toEqual([['reply'], ['discussion']]);
  // Only the reply leaves. The discussion's composer is still mounted, but the outer viewer must
  // not fall back to it.
  rerender(page(false));
  expect(targets['e-mails']?.()).toBeNull();
});
