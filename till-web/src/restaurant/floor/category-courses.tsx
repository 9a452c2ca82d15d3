/*
 * Lists the active categories of the catalogue, each with a row of course buttons, and saves a
 * choice as soon as it is touched. The catalogue is loaded here, but the choices live in the floor
 * plan of the parent. The till answers a save with a new plan, which goes up through `onFloor`,
 * and the buttons follow when it comes back as a prop.
 */
import { COURSES, type Course } from '@kavru/domain/cafe/table-service';
import { useApiData } from '../../api/api-data.ts';
import { restaurantApi } from '../../api/calls/restaurant-api.ts';
import { tillApi } from '../../api/calls/till-api.ts';
import type { FloorPlan } from '../../api/records/restaurant.ts';
import { courseName } from '../../cafe/service-texts.ts';
import { localizedName, translate } from '../../language/translate.ts';
import { ChoiceButtons } from '../../ui/forms/choice-buttons.tsx';
import { Card, SectionHeader } from '../../ui/headers.tsx';
import { LoadState } from '../../ui/load-state.tsx';
import { Alert } from '../../ui/notices.tsx';
import { useActions } from '../../ui/sending/use-actions.ts';
import { useToast } from '../../ui/toasts.tsx';
import { courseOfCategory } from '../check/courses.ts';

/** In which course the dishes of each category go to the kitchen, unless the waiter says otherwise. */
export function CategoryCoursesCard({
  floor,
  onFloor,
}: {
  /**
   * A category without an entry in `categoryCourses` counts as course 0, so its row marks that
   * choice instead of none.
   */
  floor: FloorPlan;
  onFloor: (floor: FloorPlan) => void;
}) {
  const toast = useToast();
  const { data, error } = useApiData(() => tillApi.catalogue());
  const { refusal, run } = useActions();
  // Stays undefined until the catalogue is there, so the text for an empty catalogue, which asks
  // for a length of 0, does not show during loading.
  const categories = data?.categories.filter((category) => category.active);
  // The buttons work with strings: course 2 is offered as '2' and turned back by Number() on a
  // touch. The cast there holds because the values come from COURSES.
  const choices = COURSES.map((course) => ({ value: String(course), label: courseName(course) }));

  const save = (categoryId: string, course: Course) =>
    run(`${categoryId} ${course}`, async () => {
      // If the call fails, neither the plan nor the toast follows, so the row keeps marking the
      // course that was saved before.
      onFloor(await restaurantApi.setCategoryCourse(categoryId, course));
      toast(translate('Suite enregistrée'));
    });

  return (
    <Card>
      <SectionHeader
        title={translate('Suite par défaut des catégories')}
        sub={translate(
          "Les plats d'une catégorie partent dans cette suite ; le serveur peut la changer sur la ligne avant l'envoi. Direct = envoyé et préparé tout de suite.",
        )}
      />
      <LoadState data={data} error={error} />
      {categories?.length === 0 && (
        <p className="text-ink-soft">{translate('Aucune catégorie au catalogue.')}</p>
      )}
      <ul className="divide-y divide-line">
        {categories?.map((category) => (
          <li
            key={category.categoryId}
            className="flex flex-wrap items-center justify-between gap-x-4 gap-y-1 py-2"
          >
            <bdi className="min-w-0 break-words font-semibold">{localizedName(category)}</bdi>
            <ChoiceButtons
              label={localizedName(category)}
              className="w-full text-sm *:px-1 sm:w-96"
              choices={choices}
              value={String(courseOfCategory(category.categoryId, floor.categoryCourses))}
              onChange={(course) => void save(category.categoryId, Number(course) as Course)}
            />
          </li>
        ))}
      </ul>
      {refusal && <Alert className="sticky bottom-2 mt-2">{refusal}</Alert>}
    </Card>
  );
}
