import { useState } from 'react';
import type { CompanyElsewhere } from '#shared/records/companies-elsewhere.ts';
import { inEnglish } from '#shared/words.ts';
import { withCommas, withDots } from '../words.ts';
import { RadioChoices } from './fields.tsx';

const NEW_COMPANY = 'new';

type PickerProps = {
  companies: readonly CompanyElsewhere[];
  /** Null for a new company. */
  onChoose: (company: CompanyElsewhere | null) => void;
};

/** Offers to take over the details of a company from another app. */
export function CompanyElsewherePicker({ companies, onChoose }: PickerProps) {
  const [chosen, setChosen] = useState(NEW_COMPANY);
  if (companies.length === 0) return null;
  const options = [
    ...companies.map((company) => ({
      value: keyOf(company),
      label: twoLines(company.name, whereOf(company)),
    })),
    {
      value: NEW_COMPANY,
      label: twoLines(inEnglish('A new company'), inEnglish('Start with an empty form')),
    },
  ];
  return (
    <RadioChoices
      legend={inEnglish('Start from a company you already run?')}
      name="company-elsewhere"
      value={chosen}
      options={options}
      onChange={(value) => {
        setChosen(value);
        onChoose(companies.find((company) => keyOf(company) === value) ?? null);
      }}
    />
  );
}

const keyOf = ({ product, orgId }: CompanyElsewhere) => `${product}:${orgId}`;

/** The app it comes from and the end of its address, which names the town. */
function whereOf({ productName, address }: CompanyElsewhere): string {
  const lines = address.split('\n').filter((line) => line.trim() !== '');
  return withDots([productName, withCommas(lines.slice(-2))]);
}

const twoLines = (name: string, about: string) => (
  <>
    {name}
    <small>{about}</small>
  </>
);
