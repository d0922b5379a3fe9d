/** For what else Sibbo writes to people: it goes the way of its new e-mails. */
export { writingEmail } from '../by-sibbo.ts';
