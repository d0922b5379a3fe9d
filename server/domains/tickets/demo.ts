export function writeDemoTickets(): void {}
