import { Copy, Ellipsis, Pencil, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { Button, buttonVariants } from '@/ui/Button'
import { Field } from '@/ui/fields/Field'
import { Input } from '@/ui/fields/Input'
import { SearchSelect } from '@/ui/fields/SearchSelect'
import { MANY_PRODUCTS } from '@/ui/gallery/Fields'
import { Example, Section } from '@/ui/gallery/Section'
import {
  AlertDialog,
  AlertDialogAction,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
  AlertDialogTrigger,
} from '@/ui/layers/AlertDialog'
import {
  Dialog,
  DialogBody,
  DialogClose,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  DialogTrigger,
} from '@/ui/layers/Dialog'
import {
  Menu,
  MenuCheckboxItem,
  MenuContent,
  MenuItem,
  MenuLabel,
  MenuSeparator,
  MenuTrigger,
} from '@/ui/layers/Menu'
import { Popover, PopoverContent, PopoverTrigger } from '@/ui/layers/Popover'
import { SheetContent } from '@/ui/layers/Sheet'

export function Overlays() {
  return (
    <Section title="Over the page">
      <Example title="AlertDialog, Dialog, Sheet, Menu, Popover" wide>
        <div className="flex flex-wrap gap-2">
          <DeleteQuestion />
          <EditDialog />
          <FilterSheet />
          <RowMenu />
          <Popover>
            <PopoverTrigger asChild>
              <Button variant="outline">Popover</Button>
            </PopoverTrigger>
            <PopoverContent>Prices change at midnight, on every till of the branch.</PopoverContent>
          </Popover>
        </div>
      </Example>
    </Section>
  )
}

function DeleteQuestion() {
  return (
    <AlertDialog>
      <AlertDialogTrigger asChild>
        <Button variant="outline">Alert dialog</Button>
      </AlertDialogTrigger>
      <AlertDialogContent>
        <AlertDialogHeader>
          <AlertDialogTitle>Delete “Flat white”?</AlertDialogTitle>
          <AlertDialogDescription>
            It disappears from every till. Sales that hold it stay as they are.
          </AlertDialogDescription>
        </AlertDialogHeader>
        <AlertDialogFooter>
          <AlertDialogCancel>Cancel</AlertDialogCancel>
          <AlertDialogAction className={buttonVariants({ variant: 'destructive' })}>Delete</AlertDialogAction>
        </AlertDialogFooter>
      </AlertDialogContent>
    </AlertDialog>
  )
}

function EditDialog() {
  const [product, setProduct] = useState('7')
  return (
    <Dialog>
      <DialogTrigger asChild>
        <Button variant="outline">Dialog</Button>
      </DialogTrigger>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>Add to combo</DialogTitle>
          <DialogDescription>The price of the combo stays the same.</DialogDescription>
        </DialogHeader>
        <DialogBody className="grid gap-4">
          <Field label="Product">
            {(aria) => (
              <SearchSelect {...aria} options={MANY_PRODUCTS} value={product} onValueChange={setProduct} />
            )}
          </Field>
          <Field label="Name on the slip">{(aria) => <Input {...aria} />}</Field>
        </DialogBody>
        <DialogFooter>
          <DialogClose asChild>
            <Button variant="outline">Cancel</Button>
          </DialogClose>
          <DialogClose asChild>
            <Button>Add</Button>
          </DialogClose>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}

function FilterSheet() {
  return (
    <Dialog>
      <DialogTrigger asChild>
        <Button variant="outline">Sheet</Button>
      </DialogTrigger>
      <SheetContent>
        <DialogHeader>
          <DialogTitle>Sale LS-10482</DialogTitle>
          <DialogDescription>Thandi Mokoena, today at 12:41</DialogDescription>
        </DialogHeader>
        <DialogBody>
          {Array.from({ length: 30 }, (_, line) => `Line ${line + 1}`).map((line) => (
            <p key={line} className="border-b py-2">
              {line}
            </p>
          ))}
        </DialogBody>
        <DialogFooter>
          <Button variant="outline">Print slip</Button>
        </DialogFooter>
      </SheetContent>
    </Dialog>
  )
}

function RowMenu() {
  const [online, setOnline] = useState(true)
  return (
    <Menu>
      <MenuTrigger asChild>
        <Button variant="outline" size="icon" aria-label="More">
          <Ellipsis />
        </Button>
      </MenuTrigger>
      <MenuContent align="start">
        <MenuLabel>Flat white</MenuLabel>
        <MenuItem>
          <Pencil /> Edit
        </MenuItem>
        <MenuItem>
          <Copy /> Duplicate
        </MenuItem>
        <MenuCheckboxItem checked={online} onCheckedChange={setOnline}>
          Sold online
        </MenuCheckboxItem>
        <MenuSeparator />
        <MenuItem destructive>
          <Trash2 /> Delete
        </MenuItem>
      </MenuContent>
    </Menu>
  )
}
