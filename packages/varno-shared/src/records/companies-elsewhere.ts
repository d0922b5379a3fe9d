/** A company that the person runs in another of the maker's apps. */
export type CompanyElsewhere = {
  product: string;
  orgId: string;
  name: string;
  productName: string;
  /** Several lines. */
  address: string;
  phone: string;
  email: string;
  website: string;
  timezone: string;
};
