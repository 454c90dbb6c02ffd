import { useState } from 'react';
import { ForeignPictures } from '../shared/images/foreign-pictures.js';
import type { ResourcesSection, Visit } from '../shared/places.js';
import type { PanelProps } from '../shared/screen.js';
import { useScreenNavigation } from '../shared/screen-navigation.js';
import { useFact } from '../shared/workspace.js';
import { GlobalResources } from './global-resources.js';

/**
 * Shows the section that the user or another screen has asked for last. What agents say here may come from any account.
 */
export function ResourcesTab({ api }: PanelProps) {
  const navigation = useScreenNavigation();
  const visit = useFact(({ visits }) => visits.connections);
  const [section, setSection] = useState<ResourcesSection>('connections');
  const [seen, setSeen] = useState<Visit<'connections'>>();
  if (visit !== seen) {
    setSeen(visit);
    setSection(visit?.target.section ?? section);
  }
  return (
    <ForeignPictures value="ask">
      <GlobalResources api={api} section={section} onSection={(chosen) => navigation?.openResources(chosen)} />
    </ForeignPictures>
  );
}
