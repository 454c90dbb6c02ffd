import { Fragment } from 'react';

/** What people call things, one after the other. A direction mark in one name leaves the others as they are. */
export const Names = ({ names }: { names: readonly string[] }) =>
  [...names.entries()].map(([place, name]) => (
    <Fragment key={place}>
      {place > 0 && ', '}
      <bdi>{name}</bdi>
    </Fragment>
  ));
