import { zodResolver } from '@hookform/resolvers/zod'
import { useState } from 'react'
import { useForm } from 'react-hook-form'
import { z } from '@/shared/zod'
import { Button } from '@/ui/Button'
import { DateField } from '@/ui/fields/DateField'
import { Form, FormCheckbox, FormField, FormSwitch } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { NumberField } from '@/ui/fields/NumberField'
import { Select } from '@/ui/fields/Select'
import { Example, Section } from '@/ui/gallery/Section'
import { Alert } from '@/ui/page/Alert'
import { Card, CardContent } from '@/ui/page/Card'

const schema = z.object({
  name: z.string().check(z.minLength(1, 'Enter a name')),
  department: z.string().check(z.minLength(1, 'Choose a department')),
  price: z.nullable(z.number('Enter a price')),
  from: z.string().check(z.minLength(1, 'Enter a day')),
  weighed: z.boolean(),
  active: z.boolean(),
})

const DEPARTMENTS = ['Coffee', 'Bakery', 'Butchery'].map((name) => ({ value: name, label: name }))

export function SampleForm() {
  const [saved, setSaved] = useState('')
  const { control, handleSubmit, reset } = useForm({
    resolver: zodResolver(schema),
    defaultValues: {
      name: '',
      department: '',
      price: null as number | null,
      from: '',
      weighed: false,
      active: true,
    },
  })
  return (
    <Section title="Form">
      <Example title="Form, FormField, FormCheckbox, FormSwitch" wide>
        <Card className="max-w-[42rem]">
          <CardContent>
            <Form onSubmit={handleSubmit((values) => setSaved(values.name))}>
              <FormField control={control} name="name" label="Name" required>
                {(field) => <Input {...field} />}
              </FormField>
              <div className="grid gap-4 sm:grid-cols-2">
                <FormField control={control} name="department" label="Department" required>
                  {(field) => <Select {...field} options={DEPARTMENTS} />}
                </FormField>
                <FormField control={control} name="price" label="Price" hint="With VAT">
                  {(field) => <NumberField {...field} prefix="R" min={0} />}
                </FormField>
              </div>
              <FormField control={control} name="from" label="Sold from" required>
                {(field) => <DateField {...field} />}
              </FormField>
              <FormCheckbox control={control} name="weighed" label="Sold by weight" hint="Asks the scale" />
              <FormSwitch control={control} name="active" label="On sale" />
              {saved && <Alert variant="success">Saved “{saved}”.</Alert>}
              <div className="flex justify-end gap-2">
                <Button variant="outline" onClick={() => reset()}>
                  Reset
                </Button>
                <Button type="submit">Save</Button>
              </div>
            </Form>
          </CardContent>
        </Card>
      </Example>
    </Section>
  )
}
