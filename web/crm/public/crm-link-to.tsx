import type { ReactNode } from 'react';
import { crmEmbed, openCrmLink } from '#web/foundation/host/crm-embed.ts';
import { useCrmLink } from '#web/foundation/queries.ts';

type CrmLinkProps = { href: string; className?: string | undefined; children: ReactNode };

/** A link into the CRM. Inside a page of the CRM, that page opens it. */
export function CrmLinkTo({ href, className, children }: CrmLinkProps) {
  const crmUrl = useCrmLink().data?.crmUrl;
  return (
    <a
      href={href}
      target="_blank"
      rel="noopener noreferrer"
      className={className}
      onClick={(event) => {
        if (!crmEmbed.active) return;
        event.preventDefault();
        openCrmLink(href, crmUrl);
      }}
    >
      {children}
    </a>
  );
}
